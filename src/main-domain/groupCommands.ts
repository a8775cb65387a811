import { setTimeout } from "node:timers/promises";
import { sessionMembers } from "../domain/services/client/Sessions.ts";
import type { GroupConnection } from "../domain/services/groups/GroupCredentialsStore.ts";
import { isSameGroupName } from "../domain/services/groups/GroupManager.ts";
import { currentWindowGroup, withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { parseGroupInput } from "../domain/utils/parseGroupInput.ts";
import { isSameServer, isValidSavrionBaseUrl, withoutWww } from "../domain/utils/serverAddress.ts";
import { AuthError } from "../domain/utils/serviceErrors.ts";
import { ALLOWED_HOSTS, DEFAULT_BASE_URL, SITE_ADDRESS } from "../domain/utils/settings.ts";
import { UnsentWorkError } from "../domain/utils/UnsentWorkError.ts";
import { dialogsPullQuiet, forgetDialogsPulls } from "./dialogsPullQuiet.ts";
import { findGroupFiles, removeFiles } from "./groupFiles.ts";
import { docsLoadMergeDraft } from "./mergeDraftCommands.ts";
import { orEmpty } from "./orEmpty.ts";
import {
  articles,
  chatFlow,
  conferences,
  dialogs,
  documents,
  groupManager,
  inheritedLinks,
  notifications,
  preferences,
  push,
  savrionClient,
  syncEngine,
  tags,
  uploads,
  uploadsQueue,
} from "./services.ts";
import { announceGroupsChanged, announceReplacedUser } from "./sinks.ts";

type Text = string | null | undefined;
type Connection = Parameters<typeof groupManager.addConnection>[0];

export const GROUP_COMMANDS = {
  listGroups,
  connectGroup: orEmpty(connectGroup),
  registerGroup: orEmpty(registerGroup),
  registerInGroup: orEmpty(registerInGroup),
  switchGroup,
  hasUnsentWork,
  removeGroup,
  loginActive,
  authStatus,
  forgotReplacedUsers,
};

export async function listGroups() {
  return groupManager.listConnections();
}

/** What becomes of the work of somebody else who uses the group here. */
type Takeover = {
  /** The groups in which the windows keep texts of forms that nobody has saved. */
  draftsIn?: string[];
  /** The user has agreed that what can't be sent is lost. */
  forgetsUnsent?: boolean;
};

type ConnectRequest = Takeover & {
  link?: Text;
  shortName?: Text;
  baseUrl?: Text;
  email?: Text;
  password?: Text;
};

export async function connectGroup(request: ConnectRequest) {
  const linked = request.link ? readGroupLink(request.link) : null;
  const givenName = (linked?.shortName ?? trimmed(request.shortName)).toLowerCase();
  requireShortName(givenName);
  const email = requireEmail(request.email);
  const { password } = request;
  if (!password) throw new AuthError("Введите пароль");
  const { shortName, baseUrl } = await findGroup(givenName, linked?.baseUrl || trimmed(request.baseUrl));

  const signedIn = await savrionClient.loginRaw(baseUrl, shortName, email, password);
  const connection = {
    short_name: shortName,
    display_name: await readDisplayName(baseUrl, shortName),
    base_url: baseUrl,
    email,
    password,
    ...sessionMembers(signedIn),
  };
  if (await groupManager.isOfAnother(connection)) await takeOver(connection, request);
  else await addConnection(connection);
  announceGroupsChanged();
  void push.syncSubscription();
  // Until then its lists seem to be empty.
  void withWindowGroup(shortName, () => {
    forgetDialogsPulls();
    return syncEngine.runNextQuiet();
  });
  return { short_name: shortName, display_name: connection.display_name, user: signedIn.user };
}

type GroupRegistration = {
  baseUrl?: Text;
  shortName?: Text;
  displayName?: Text;
  email?: Text;
  password?: Text;
  userName?: Text;
};

export async function registerGroup(request: GroupRegistration) {
  const shortName = trimmed(request.shortName);
  const displayName = trimmed(request.displayName);
  if (!/^[a-z0-9]{3,50}$/i.test(shortName)) {
    throw new AuthError("Короткое имя: 3-50 латинских букв и цифр (без _ и -)");
  }
  if (!displayName) throw new AuthError("Введите отображаемое имя группы");
  const email = requireEmail(request.email);
  const password = requirePassword(request.password, 6);
  const { baseUrl } = await findGroup(shortName, trimmed(request.baseUrl) || SITE_ADDRESS);

  const { group, cookie, cookieObtainedAt } = await savrionClient.registerGroupRaw(baseUrl, {
    short_name: shortName.toLowerCase(),
    display_name: displayName,
    user_email: email,
    user_password: password,
    user_name: trimmed(request.userName) || null,
  });
  requireShortName(group.short_name);
  // What lies here under that name belongs to another group, which the server may no longer have.
  const namesake = await groupManager.findNamesake(group.short_name);
  if (namesake) throw new AuthError(takenText(namesake, baseUrl));
  await addConnection({
    short_name: group.short_name,
    display_name: group.display_name,
    base_url: baseUrl,
    email,
    password,
    // The answer names the group's id, not its first user's; the sign-in below learns it.
    user_id_on_server: null,
    user_is_admin: true,
    user_role: { name: "admin" },
    session_cookie: cookie,
    cookie_obtained_at: cookieObtainedAt,
  });
  try {
    await savrionClient.loginForGroup(group.short_name);
  } catch (error) {
    console.warn("[main-domain] register user_id backfill login failed (silent):", errorMessage(error));
  }
  announceGroupsChanged();
  void push.syncSubscription();
  return { short_name: group.short_name, display_name: group.display_name };
}

type AccountRegistration = Takeover & {
  link?: Text;
  email?: Text;
  password?: Text;
  name?: Text;
  inviteCode?: Text;
};

export async function registerInGroup(request: AccountRegistration) {
  const { link, email, password, name, inviteCode, draftsIn } = request;
  const linked = link ? readGroupLink(link) : null;
  const givenName = (linked?.shortName ?? "").toLowerCase();
  requireShortName(givenName);
  const account = {
    email: requireEmail(email),
    password: requirePassword(password, 8),
    name: trimmed(name),
    inviteCode: trimmed(inviteCode) || null,
  };
  if (!account.name) throw new AuthError("Укажите имя — так вас увидят в группе");
  const { shortName, baseUrl } = await findGroup(givenName, linked?.baseUrl);
  await savrionClient.registerInGroupRaw(baseUrl, shortName, account);
  return connectGroup({ link, email, password, draftsIn });
}

export async function switchGroup(shortName: string) {
  await groupManager.switchActive(shortName);
  withWindowGroup(shortName, () => {
    forgetDialogsPulls();
    void dialogsPullQuiet();
  });
  announceGroupsChanged();
  return true;
}

/** Whether anything would be lost with a group's data on this computer. */
export async function hasUnsentWork(shortName: string) {
  return withWindowGroup(shortName, async () => {
    const unsent = [
      ...[tags, articles, conferences, documents, dialogs].flatMap((rows) => [
        rows.getPendingPush,
        rows.getPendingDelete,
      ]),
      ...[articles, conferences, documents].flatMap((rows) => [
        rows.getPendingTagPushes,
        rows.getPendingTagDeletes,
      ]),
      tags.getPendingParentPushes,
      tags.getPendingParentDeletes,
      uploads.forDisplay,
    ];
    for (const read of unsent) if ((await read()).length > 0) return true;
    const unfinishedMerge = await docsLoadMergeDraft({ group: shortName });
    return Boolean(unfinishedMerge?.items.length);
  });
}

/** The new user inherits the tags of the group's rows: the server would never tell him those. */
async function takeOver(connection: Connection, takeover: Takeover) {
  const { short_name: shortName } = connection;
  await clearForNextUser(shortName, takeover);
  const links = await withWindowGroup(shortName, readLinks);
  await addConnection(connection);
  if (links) await withWindowGroup(shortName, () => inheritedLinks.add(links)).catch(tellOfLostLinks);
  chatFlow.leaveGroup(shortName);
  announceReplacedUser(shortName);
}

/** Large files can take hours, and the question can be answered with "no" until they are there. */
const SENDING_PATIENCE_MS = 60_000;

/**
 * As if the user before had forgotten the group, but for the connection and the database, which are replaced together. This
 * comes first: after a crash everything that is left still belongs to him.
 */
async function clearForNextUser(shortName: string, { draftsIn = [], forgetsUnsent = false }: Takeover) {
  if (!forgetsUnsent) {
    const isUnsent = () => hasUnsentWork(shortName).catch(() => true);
    if (await isUnsent()) await Promise.race([sendWaitingWork(shortName), setTimeout(SENDING_PATIENCE_MS)]);
    if (draftsIn.includes(shortName) || (await isUnsent()))
      throw new UnsentWorkError(await lossText(shortName));
  }
  await removeFiles(await withWindowGroup(shortName, findGroupFiles));
  await forgetOutsideOfData(shortName);
  await preferences.change(({ replacedUsersOf }) => ({ replacedUsersOf: [...replacedUsersOf, shortName] }));
}

const readLinks = () => inheritedLinks.getSent().catch(tellOfLostLinks);

/** They are worth less than the sign-in. */
function tellOfLostLinks(error: unknown) {
  console.warn("[main-domain] The next user gets rows without their tags:", errorMessage(error));
  return null;
}

/** What the shared database and the preferences have of the group. */
async function forgetOutsideOfData(shortName: string) {
  await notifications.removeOfGroup(shortName);
  await preferences.forgetChoicesIn(shortName);
}

/** The windows have removed what they kept for them. */
export async function forgotReplacedUsers(groups: string[]) {
  await preferences.change(({ replacedUsersOf }) => ({
    replacedUsersOf: replacedUsersOf.filter((group) => !groups.includes(group)),
  }));
}

/** With the sign-in that is stored, which is still that of the user who has written it. */
async function sendWaitingWork(shortName: string) {
  await withWindowGroup(shortName, async () => {
    await syncEngine.runNextQuiet();
    await uploadsQueue.processNext();
  });
}

async function lossText(shortName: string) {
  const { email = "другого пользователя" } = (await groupManager.findNamesake(shortName)) ?? {};
  return `Вы входите в группу «${shortName}» вместо ${email}. С этого компьютера пропадут чаты, документы и настройки прежнего пользователя — и то, что ещё не отправлено.`;
}

export async function removeGroup(shortName: string) {
  // Without its database nobody knows them any more.
  const files = await withWindowGroup(shortName, findGroupFiles);
  await groupManager.removeConnection(shortName);
  chatFlow.leaveGroup(shortName);
  const namesake = await groupManager.findNamesake(shortName);
  // The files belong to the data, which the other one keeps.
  if (!namesake) await removeFiles(files);
  if (!namesake || !isSameGroupName(namesake.short_name, shortName)) {
    // They would lead into another group.
    await forgetOutsideOfData(shortName).catch((error) => {
      console.warn("[main-domain] notifications or choices of the group stay:", errorMessage(error));
    });
  }
  announceGroupsChanged();
  void push.syncSubscription();
  return true;
}

export async function loginActive() {
  const group = await groupOfWindow();
  if (!group) return { user: null, group: null };
  // The active group may change before the client asks for it.
  return { user: await withWindowGroup(group, () => savrionClient.login()), group };
}

export async function authStatus() {
  const [groups, { replacedUsersOf }, cookie] = await Promise.all([
    groupManager.listConnections(),
    preferences.load(),
    withWindowGroup(await groupOfWindow(), () => savrionClient.activeSessionCookie()),
  ]);
  const active = groups.find((group) => group.is_active);
  const cachedUser = active?.user_id_on_server
    ? {
        id: active.user_id_on_server,
        name: active.user_name ?? null,
        email: active.email || null,
        is_admin: Boolean(active.user_is_admin),
        role: active.user_role ?? null,
      }
    : null;
  const news = replacedUsersOf.length > 0 && { replacedUsersOf };
  return { groups, hasCookie: Boolean(cookie), cachedUser, ...news };
}

/** Null while no group is connected. */
async function groupOfWindow() {
  return currentWindowGroup() ?? (await groupManager.getActiveId());
}

/**
 * The group that a name means. A connected group keeps its spelling and, when none is given, its server; on another
 * server the name means another group, whose rows would mix with those that lie here.
 */
async function findGroup(givenName: string, givenServer: Text) {
  const connected = await groupManager.findNamesake(givenName);
  const baseUrl = requireServer(givenServer || connected?.base_url || DEFAULT_BASE_URL);
  if (!connected) return { shortName: givenName, baseUrl };
  const isMeant =
    isSameGroupName(connected.short_name, givenName) && isSameServer(connected.base_url, baseUrl);
  if (!isMeant) throw new AuthError(takenText(connected, baseUrl));
  return { shortName: connected.short_name, baseUrl };
}

function takenText(connected: GroupConnection, baseUrl: string) {
  const where = isSameServer(connected.base_url, baseUrl) ? "" : " с другого сервера";
  return `Группа «${connected.short_name}» уже подключена${where}. Чтобы подключить эту, сначала нажмите «Забыть группу»: данные той группы на этом компьютере будут удалены`;
}

/** A window that is pinned to a group leaves the active one alone. */
function addConnection(connection: Connection) {
  return groupManager.addConnection(connection, { activates: currentWindowGroup() === null });
}

function readGroupLink(link: string) {
  const { baseUrl, shortName } = parseGroupInput(link);
  if (shortName) return { baseUrl, shortName };
  throw new AuthError(`Не удалось распознать ссылку группы. Пример: ${SITE_ADDRESS}/g/dunmara`);
}

/** The files of a group are named after it. With other characters two groups could have the same ones. */
function requireShortName(shortName: string) {
  if (!shortName) throw new AuthError("Укажите имя группы (например, dunmara)");
  if (!/^[\w-]+$/.test(shortName)) {
    throw new AuthError("Имя группы может содержать только латиницу, цифры, _ и -");
  }
}

function requireEmail(email: Text) {
  const address = trimmed(email);
  if (!address) throw new AuthError("Введите email");
  return address;
}

function requirePassword(password: Text, minLength: number) {
  if (password && password.length >= minLength) return password;
  throw new AuthError(`Пароль минимум ${minLength} символов`);
}

function requireServer(address: string) {
  const baseUrl = withoutWww(address);
  if (isValidSavrionBaseUrl(baseUrl)) return baseUrl;
  const hosts = [...ALLOWED_HOSTS, "127.0.0.1 (для тестов)"].join(", ");
  throw new AuthError(`Адрес сервера должен быть https:// и из списка: ${hosts}`);
}

/** The short name serves as display name until the server tells a better one. */
async function readDisplayName(baseUrl: string, shortName: string) {
  try {
    const group = await savrionClient.getGroupInfo(baseUrl, shortName);
    return group?.display_name.trim() || shortName;
  } catch (error) {
    console.warn("[main-domain] getGroupInfo failed, fallback to short_name:", errorMessage(error));
    return shortName;
  }
}

const trimmed = (text: Text) => (text ?? "").trim();
