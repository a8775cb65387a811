import { comesLater } from "./comesLater.ts";

export const TAG_COMMANDS = {
  "tags.list": comesLater(),
  "tags.parents": comesLater(),
  "tags.save": comesLater(),
  "tags.delete": comesLater(),
  "tags.sync": comesLater(),
};
