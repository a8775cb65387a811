/*
 * Holds the import rules to examples: single sources come as strings with a path that need not
 * exist, since the rules judge by path and text alone, and a small tree on disk then goes through
 * the search for files too.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../testing/temporaryFolder.ts";
import { checkImports, forbiddenImports } from "./importRules.ts";

test.each([
  ["src/renderer/tags/TagList.tsx", 'import { save } from "../../domain/services/TagSync.ts";', false],
  ["src/renderer/tags/TagList.tsx", 'import type { Tag } from "../../domain/services/TagSync.ts";', true],
  ["src/renderer/tags/TagList.tsx", 'import { pluralRu } from "../../domain/utils/pluralRu.ts";', true],
  ["src/domain/repositories/Tags.ts", 'import {\n  push,\n} from "../services/TagSync.ts";', false],
  ["src/domain/services/TagSync.ts", 'await import("../../main-domain/services.ts")', false],
  ["src/domain/utils/pluralRu.ts", 'import { join } from "node:path";\nimport "./words.ts";', false],
  ["src/renderer/tags/TagList.tsx", 'import { readFileSync } from "node:fs";', false],
  ["src/domain/db/Database.ts", 'import { join } from "node:path";\nimport "./words.ts";', true],
  ["src/domain/db/Database.ts", 'import { DatabaseSync } from "node:sqlite";', false],
  ["src/platform/SQLite.ts", 'import { DatabaseSync } from "node:sqlite";', true],
  ["shell/windows/tabs.ts", 'import "../../src/renderer/tabs/model.ts";', false],
])("%s with %j is allowed: %s", (file, source, isAllowed) => {
  // A refused row must give exactly one line, not just some. For `src/domain/utils/pluralRu.ts`
  // only `node:path` is refused, as it is missing in a window, while `./words.ts` lies in the
  // file's own folder.
  expect(forbiddenImports(file, source)).toHaveLength(isAllowed ? 0 : 1);
});

test("the files of a folder that no version control knows are checked, but not their tests", () => {
  const root = temporaryFolder();
  mkdirSync(join(root, "src/renderer"), { recursive: true });
  for (const name of ["TagList.tsx", "TagList.test.ts"]) {
    writeFileSync(join(root, "src/renderer", name), 'import "../platform/SQLite.ts";');
  }
  // The test file holds the same import, so a second line would appear here if it were not
  // skipped.
  expect(checkImports(root)).toEqual(["src/renderer/TagList.tsx: must not import src/platform/SQLite.ts"]);
});
