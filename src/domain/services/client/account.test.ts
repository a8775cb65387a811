import { expect, test } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";

test("a user changes the own account, makes a key and forgets a fact", async () => {
  const { service, savrionClient } = await startClient();
  await savrionClient.updateProfile({ name: "Анна Петрова" });
  expect(service.log.at(-1)?.body).toBe('{"name":"Анна Петрова"}');
  expect(await savrionClient.getProfile()).toMatchObject({ name: "Анна Петрова", email: "anna@example.org" });

  const passwords = { currentPassword: "korvan-demo", newPassword: "new secret" };
  await savrionClient.changePassword(passwords);
  await expect(savrionClient.changePassword(passwords)).rejects.toThrow(
    "Client 400: Current password is incorrect",
  );

  expect((await savrionClient.generateApiKey()).api_key).toMatch(/^kv_/);
  expect((await savrionClient.listApiKeys()).at(-1)?.name).toBe("API Key");

  const { items, total } = await savrionClient.listMyFacts({ limit: 2 });
  expect([items.length, total]).toEqual([2, 3]);
  expect(await savrionClient.deleteMyFact(items[0]?.uuid ?? "")).toBeNull();
  expect((await savrionClient.listMyFacts()).total).toBe(2);
  await expect(savrionClient.deleteMyFact("../../users")).rejects.toThrow("Client 404: Fact not found");
});

test("an administrator looks after the users of the group", async () => {
  const { service, savrionClient } = await startClient();
  const created = await savrionClient.createUser({
    name: "Пётр",
    email: "petr@example.org",
    password: "12345678",
  });
  const { id } = created;
  await savrionClient.patchUser(id, { email: "p@example.org", newPassword: "" });
  expect(service.log.at(-1)?.body).toBe('{"email":"p@example.org"}');
  await savrionClient.setUserRole(id, "2");
  await savrionClient.toggleUserAdmin(id);
  await savrionClient.toggleUserActive(id);
  expect(await savrionClient.getUser(id)).toMatchObject({
    name: "Пётр",
    email: "p@example.org",
    role: { name: "Редактор" },
    is_admin: true,
    is_active: false,
  });
  await savrionClient.deleteUser(id);
  expect(await savrionClient.listUsers({ page: 2, pageSize: 10 })).toHaveLength(6);
  expect(await savrionClient.listRoles()).toHaveLength(4);
  await expect(withWindowGroup("logistika", () => savrionClient.listUsers())).rejects.toThrow(
    "Client 403: Administrator rights required",
  );
});

test("links to sign in without a password are made, listed and revoked", async () => {
  const { service, savrionClient } = await startClient();
  const { token, group } = await savrionClient.createUserLoginLink(3);
  expect([group, service.log.at(-1)?.body]).toEqual(["sales", '{"kind":"one_time"}']);
  expect(await savrionClient.revokeLoginLink(token)).toEqual({ ok: true });
  const { items } = await savrionClient.listUserLoginLinks({ page: 1, status: "revoked" });
  expect(items).toMatchObject([{ token, target_user_id: 3 }]);
  expect(service.log.at(-1)?.path).toBe("/g/sales/api/users/login-links?page=1&status=revoked");
  await savrionClient.listUserLoginLinks();
  expect(service.log.at(-1)?.path).toBe("/g/sales/api/users/login-links");

  const missing = { name: "ClientError", status: 400 };
  await expect(savrionClient.createUserLoginLink(undefined)).rejects.toMatchObject(missing);
  await expect(savrionClient.revokeLoginLink("")).rejects.toMatchObject({
    ...missing,
    message: "token required",
  });
});
