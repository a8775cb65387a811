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
import { getGroupInfo, registerGroupRaw, registerInGroupRaw } from "./registration.ts";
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
  const requests = groupRequests(connections, sessions);
  const { request } = requests;
  return {
    request,

    login: () => sessions.login(),
    loginForGroup: (shortName: string) => sessions.loginForGroup(shortName),
    logout: () => sessions.logout(),
    loginRaw,
    activeSessionCookie: () => connections.activeSessionCookie(),
    hasGroupContext: () => connections.hasGroupContext(),

    getGroupInfo,
    registerGroupRaw,
    registerInGroupRaw,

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
    ...conferenceLinkCalls(stores.groupCredentials),
  };
}
