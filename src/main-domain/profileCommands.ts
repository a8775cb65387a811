import { callConnection } from "./callGroup.ts";
import { initDomain } from "./initDomain.ts";
import { groupCredentials, savrionClient } from "./services.ts";
import { announceGroupsChanged } from "./sinks.ts";

export async function profileGet() {
  await initDomain();
  return savrionClient.getProfile();
}

/** The stored connection follows: with the old e-mail its next sign-in would fail. */
export async function profileUpdate({ name, email }: { name?: string; email?: string }) {
  await initDomain();
  const answer = await savrionClient.updateProfile({ name, email });
  const connection = await callConnection();
  if (connection) {
    await groupCredentials.update(connection.short_name, {
      ...(name !== undefined && { user_name: name }),
      ...(email && { email: email.trim() }),
    });
    announceGroupsChanged();
  }
  return answer;
}

/** The stored sign-in keeps the old password until the user renews it with «Сменить вход». */
export async function profileChangePassword(passwords: { currentPassword: string; newPassword: string }) {
  await initDomain();
  return savrionClient.changePassword(passwords);
}

export async function profileGenerateApiKey({ name }: { name?: string }) {
  await initDomain();
  return savrionClient.generateApiKey({ name });
}

export async function profileListApiKeys() {
  await initDomain();
  return savrionClient.listApiKeys();
}

export async function profileMyFacts({ page, limit }: { page?: number; limit?: number }) {
  await initDomain();
  return savrionClient.listMyFacts({ page, limit });
}

export async function profileDeleteFact({ uuid }: { uuid: string }) {
  await initDomain();
  if (!uuid) throw new Error("uuid обязателен");
  return savrionClient.deleteMyFact(uuid);
}
