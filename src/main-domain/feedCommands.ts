import type { FeedQuery } from "../domain/services/client/documents.ts";
import { asTyped } from "../domain/utils/asTyped.ts";
import { orEmpty } from "./orEmpty.ts";
import { savrionClient } from "./services.ts";

export const FEED_COMMANDS = {
  "feed.list": orEmpty(feedList),
};

/** The server's own answer, newest first: what is new is not kept in the database. */
export async function feedList({ type, search, page, limit }: Omit<FeedQuery, "sortBy" | "sortOrder">) {
  return savrionClient.getFeed({ type, search: search && asTyped(search), page, limit });
}
