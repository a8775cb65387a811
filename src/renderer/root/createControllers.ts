/*
 * Builds the store of a window and the controllers that work on it. The pinned group and the view
 * of a separate window are read from the page address once, at creation. All controllers share the
 * one store, and the link handlers also need the session and the navigation, so those are made
 * first.
 */
import { createStore } from "../lib/createStore.ts";
import { readPinnedGroup, readPopoutView } from "../tabs/pageFragment.ts";
import { createLinkHandlers } from "./createLinkHandlers.ts";
import { createNavigation } from "./createNavigation.ts";
import { createSession } from "./createSession.ts";
import { createTabNews } from "./createTabNews.ts";
import { newWorkspace } from "./workspace.ts";

export type Controllers = ReturnType<typeof createControllers>;

/** What a window can do; its components only show the outcome. */
export function createControllers() {
  const { hash } = location;
  const workspace = createStore(newWorkspace(readPopoutView(hash), readPinnedGroup(hash)));
  const session = createSession(workspace);
  const navigation = createNavigation(workspace);
  const links = createLinkHandlers(workspace, session, navigation);
  return { workspace, session, navigation, links, tabNews: createTabNews(workspace) };
}
