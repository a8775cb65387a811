/*
 * Checks by types alone that `PayloadArguments` lets a caller leave out the payload for commands
 * such as `authStatus` and `conf.list`, but demands one for `theme.set` and `switchGroup`.
 */
import { expectTypeOf, test } from "vitest";
import type { COMMANDS, PayloadArguments } from "./commands.ts";

// The type check is what fails here.
test("a payload may be left out only where the command needs nothing of it", () => {
  type Nothing = [];
  type Commands = typeof COMMANDS;
  expectTypeOf<Nothing>().toExtend<PayloadArguments<Commands["authStatus"]>>();
  expectTypeOf<Nothing>().toExtend<PayloadArguments<Commands["conf.list"]>>();
  expectTypeOf<Nothing>().not.toExtend<PayloadArguments<Commands["theme.set"]>>();
  expectTypeOf<Nothing>().not.toExtend<PayloadArguments<Commands["switchGroup"]>>();
});
