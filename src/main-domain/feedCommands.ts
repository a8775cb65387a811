import { comesLater } from "./comesLater.ts";

export const FEED_COMMANDS = {
  "feed.list": comesLater(),
};
