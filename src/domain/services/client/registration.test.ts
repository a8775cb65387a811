/*
 * Founds groups, looks them up and opens accounts through the client, then checks the results, the
 * refusals and their texts. The first test runs against the service's own answers, where each step
 * builds on the one before. The others either replace the answer by a switch or expect that no
 * request leaves at all.
 */
import { expect, test } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";

const FOUNDER = { user_email: "anna@example.org", user_password: "secret" };

test("a group is founded, found and joined", async () => {
  const { service, savrionClient } = await startClient();
  const { origin } = service;
  const shop = { short_name: "shop", display_name: "Магазин", ...FOUNDER };
  const founded = await savrionClient.registerGroupRaw(origin, shop);
  expect(founded).toMatchObject({
    group: { short_name: "shop", display_name: "Магазин" },
    cookie: expect.stringMatching(/^korvan_session=[\w-]+$/),
    cookieObtainedAt: expect.any(String),
  });
  // `user_name` was not given and is absent from the JSON, so the body equals the input.
  expect(JSON.parse(service.log.at(-1)?.body ?? "")).toEqual(shop);
  // The name is taken now. The 409 stands only in the text, while the error's `status` stays
  // undefined.
  await expect(savrionClient.registerGroupRaw(origin, shop)).rejects.toMatchObject({
    name: "AuthError",
    status: undefined,
    message: "Register group failed (409): Group with this short name already exists",
  });

  // The slash at the end must not lead to a double one in the address.
  expect(await savrionClient.getGroupInfo(`${origin}/`, "shop")).toEqual({
    short_name: "shop",
    display_name: "Магазин",
  });
  expect(await savrionClient.getGroupInfo(origin, "unknown")).toBeNull();
  // `times: 1` matters: the switch matches any address and is never removed, yet the calls after
  // it need real answers.
  service.switches.push({ times: 1, status: 400, body: '{"detail":"bad name"}' });
  await expect(savrionClient.getGroupInfo(origin, "?")).rejects.toMatchObject({
    name: "ServerError",
    status: 400,
    message: "getGroupInfo 400: bad name",
  });

  const account = { email: " petr@example.org ", password: "12345678", name: " Пётр " };
  await savrionClient.registerInGroupRaw(origin, "shop", account);
  // Signing in with the bare address shows that the blanks around it were cut before sending.
  const { user } = await savrionClient.loginRaw(origin, "shop", "petr@example.org", "12345678");
  expect(user.name).toBe("Пётр");
});

// The wording counts only together with 400 or 409: a 500 saying "already exists" keeps the
// general text. For 429 the detail is ignored and the error has no status.
test.each([
  [409, "Email already registered", "Пользователь с таким email в этой группе уже есть — попробуйте войти."],
  [400, "Пользователь существует", "Пользователь с таким email в этой группе уже есть — попробуйте войти."],
  [409, "busy", "Не удалось зарегистрироваться (код 409): busy"],
  [
    403,
    "A valid Invite Code is required",
    "Регистрация в этой группе — только по коду приглашения. Получите его у администратора группы.",
  ],
  [404, "Group not found", "Такой группы на сервере нет — проверьте её имя или ссылку"],
  [403, "disabled", "Регистрация в этой группе закрыта: disabled"],
  [500, "already exists", "Не удалось зарегистрироваться (код 500): already exists"],
  [429, "", "Слишком много попыток регистрации подряд (429). Подождите около минуты и попробуйте ещё раз."],
])("an account refused with %i '%s' gets its own text", async (status, detail, message) => {
  const { service, savrionClient } = await startClient();
  service.switches.push({ status, body: JSON.stringify({ detail }) });
  const account = { email: "anna@example.org", password: "12345678", name: "Анна" };
  await expect(savrionClient.registerInGroupRaw(service.origin, "sales", account)).rejects.toMatchObject({
    name: "AuthError",
    status: status === 429 ? undefined : status,
    message,
  });
});

test("what cannot be registered is not sent", async () => {
  const { service, savrionClient } = await startClient();
  const group = { short_name: "shop", display_name: "Магазин", ...FOUNDER };
  for (const [change, message] of [
    [{ short_name: "my_shop" }, "short_name must be 3-50 latin letters/digits"],
    [{ short_name: "x".repeat(51) }, "short_name must be 3-50 latin letters/digits"],
    [{ display_name: "" }, "display_name required"],
    [{ user_password: "12345" }, "user_password must be at least 6 chars"],
  ] as const) {
    await expect(savrionClient.registerGroupRaw(service.origin, { ...group, ...change })).rejects.toThrow(
      message,
    );
  }
  const account = { email: "a@example.org", password: "1234567", name: "Анна" };
  // Starts from a password of seven characters, one too few, so `register({})` already fails.
  const register = (change: object) =>
    savrionClient.registerInGroupRaw(service.origin, "sales", { ...account, ...change });
  await expect(register({})).rejects.toThrow("Пароль минимум 8 символов");
  await expect(register({ password: "12345678", name: " " })).rejects.toThrow("Укажите имя");
  // Covers all six calls above, as the service logs whatever reaches it.
  expect(service.log).toHaveLength(0);
});
