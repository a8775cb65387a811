/*
 * Wires up a window's logic around one workspace store, made from the page's hash: every part gets
 * that same store, so a group or tab changed by one is what the others read next.
 */
import { readPinnedGroup, readPopoutView } from "../tabs/pageFragment.ts";
import { createLinkHandlers } from "./createLinkHandlers.ts";
import { createNavigation } from "./createNavigation.ts";
import { createSession } from "./createSession.ts";
import { createStore } from "./createStore.ts";
import { createTabNews } from "./createTabNews.ts";
import { newWorkspace } from "./workspace.ts";

export type Parts = ReturnType<typeof createParts>;

/** What works in a window beside its components. */
export function createParts() {
  const { hash } = location;
  const workspace = createStore(newWorkspace(readPopoutView(hash), readPinnedGroup(hash)));
  const session = createSession(workspace);
  const navigation = createNavigation(workspace);
  // Comes after both, since a link may switch the group through the session before navigation
  // opens its tab.
  const links = createLinkHandlers(workspace, session, navigation);
  return { workspace, session, navigation, links, tabNews: createTabNews(workspace) };
}
