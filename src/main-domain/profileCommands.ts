import { isDeepStrictEqual } from "node:util";
import { userMembers } from "../domain/services/client/Sessions.ts";
import type { GroupConnection } from "../domain/services/groups/GroupCredentialsStore.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { callConnection } from "./callGroup.ts";
import { orEmpty } from "./orEmpty.ts";
import { groupCredentials, push, savrionClient } from "./services.ts";

/** The signed-in user's own account. */
export const PROFILE_COMMANDS = {
  "group.activeUser": () => groupActiveUser(),
  "profile.get": profileGet,
  "profile.update": profileUpdate,
  "profile.changePassword": profileChangePassword,
  "profile.generateApiKey": orEmpty(profileGenerateApiKey),
  "profile.listApiKeys": profileListApiKeys,
  "profile.myFacts": orEmpty(profileMyFacts),
  "profile.deleteFact": orEmpty(profileDeleteFact),
};

/** What is stored here: it asks no server. */
export async function groupActiveUser() {
  const connection = await callConnection();
  return { isAdmin: Boolean(connection?.user_is_admin), name: connection?.user_name ?? null };
}

/** Whoever gets other rights doesn't sign in anew for them, and the windows go by what is stored. */
export async function profileGet() {
  const connection = await callConnection();
  const found = await savrionClient.getProfile();
  const knownId = connection?.user_id_on_server;
  // Earlier versions may have kept a session of the login before, and everything would go out in its name.
  const user = knownId && found.id && found.id !== knownId ? await savrionClient.login() : found;
  if (connection && user.id) {
    const members = userMembers(user);
    const isNews = (stored: GroupConnection) =>
      isSameAccount(connection)(stored) && !isDeepStrictEqual({ ...stored, ...members }, stored);
    await groupCredentials.update(connection.short_name, members, isNews);
  }
  return user;
}

/** The stored connection follows, and the gateway of notifications: with the old e-mail their next sign-in would fail. */
export async function profileUpdate({ name, email }: { name?: string; email?: string }) {
  if (name === undefined && email === undefined) return savrionClient.getProfile();
  const connection = await callConnection();
  const answer = await savrionClient.updateProfile({ name, email });
  if (connection) {
    const changes = {
      ...(name !== undefined && { user_name: name }),
      ...(email && { email: email.trim() }),
    };
    await groupCredentials.update(connection.short_name, changes, isSameAccount(connection));
    if (email) void push.syncSubscription();
  }
  return answer;
}

/** The stored sign-in follows, so that the session can be renewed, and the gateway's with it. */
export async function profileChangePassword(passwords: { currentPassword: string; newPassword: string }) {
  const connection = await callConnection();
  const answer = await savrionClient.changePassword(passwords);
  try {
    if (connection) {
      const changes = { password: passwords.newPassword };
      await groupCredentials.update(connection.short_name, changes, isSameAccount(connection));
      void push.syncSubscription();
    }
  } catch (error) {
    // The server has the new password all the same, and the next sign-in will ask for it.
    console.warn("[main-domain] the new password could not be stored:", errorMessage(error));
  }
  return answer;
}

export async function profileGenerateApiKey({ name }: { name?: string }) {
  return savrionClient.generateApiKey({ name });
}

export async function profileListApiKeys() {
  return savrionClient.listApiKeys();
}

export async function profileMyFacts({ page, limit }: { page?: number; limit?: number }) {
  return savrionClient.listMyFacts({ page, limit });
}

export async function profileDeleteFact({ uuid }: { uuid: string }) {
  if (!uuid) throw new Error("uuid обязателен");
  return savrionClient.deleteMyFact(uuid);
}

/** Until the server answers, another account may have signed in, or this one may have got a new e-mail. */
function isSameAccount({ email, user_id_on_server }: GroupConnection) {
  return (stored: GroupConnection) =>
    stored.email === email || stored.user_id_on_server === user_id_on_server;
}
