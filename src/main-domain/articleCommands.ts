import { comesLater } from "./comesLater.ts";

export const ARTICLE_COMMANDS = {
  "articles.list": comesLater(),
  "articles.get": comesLater(),
  "articles.save": comesLater(),
  "articles.delete": comesLater(),
};
