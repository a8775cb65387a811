import type { FileSystem } from "../../../platform/FileSystem.ts";
import { accountCalls } from "./account.ts";
import { archiveCalls } from "./archives.ts";
import { articleCalls } from "./articles.ts";
import { CallConnections, type ClientStores } from "./CallConnections.ts";
import { conferenceLinkCalls } from "./conferenceLinks.ts";
import { conferenceCalls } from "./conferences.ts";
import { dialogCalls } from "./dialogs.ts";
import { documentCalls } from "./documents.ts";
import { downloadCalls } from "./downloads.ts";
import { graphCalls } from "./graph.ts";
import { groupRequests } from "./groupRequests.ts";
import { registrationCalls } from "./registration.ts";
import { loginRaw, Sessions } from "./Sessions.ts";
import { tagCalls } from "./tags.ts";
import { uploadCalls } from "./uploads.ts";
import { userCalls } from "./users.ts";
import { versionCalls } from "./versions.ts";

export type SavrionClient = ReturnType<typeof createSavrionClient>;

/** The one client of the service. Each call goes to the group that it was made for, with that group's session. */
export function createSavrionClient({ files, ...stores }: ClientStores & { files: FileSystem }) {
  const connections = new CallConnections(stores);
  const sessions = new Sessions(stores, connections);

  function calls(signal?: AbortSignal) {
    const requests = groupRequests(connections, sessions, signal);
    const { request } = requests;
    return {
      request,

      login: () => sessions.login(signal),
      loginForGroup: (shortName: string) => sessions.loginForGroup(shortName, signal),
      logout: () => sessions.logout(),
      loginRaw: (baseUrl: string, group: string, email: string, password: string) =>
        loginRaw({ baseUrl, group, email, password }, signal),
      activeSessionCookie: () => connections.activeSessionCookie(),
      /** Of the calling group: another number tells that its session had ended. */
      signInCount: async () => sessions.signInCount(await connections.loadActive()),
      hasGroupContext: () => connections.hasGroupContext(),
      serverAddress: () => connections.serverAddress(),
      storeRenewedCookies: () => connections.storeRenewedCookies(),

      ...registrationCalls(signal),
      ...accountCalls(request),
      ...userCalls(request),
      ...tagCalls(request),
      ...articleCalls(request),
      ...dialogCalls(request),
      ...graphCalls(request),
      ...documentCalls(request),
      ...versionCalls(request),
      ...uploadCalls(requests),
      ...downloadCalls(requests, files),
      ...archiveCalls(requests),
      ...conferenceCalls(request),
      ...conferenceLinkCalls(connections, signal),
    };
  }

  return {
    ...calls(),

    /**
     * The same calls, for as long as the user wants their answers: once the signal is aborted, each of them ends
     * with its reason, an `AbortError` as a rule. That is no failure of the network and nothing to try again.
     */
    withSignal: (signal: AbortSignal) => calls(signal),
  };
}
