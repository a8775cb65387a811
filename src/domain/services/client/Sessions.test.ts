import { expect, test, vi } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";

const ACCOUNT = { name: "AuthError", status: 401 };

test("calls refused together in two groups share one sign-in for each group", async () => {
  const { service, savrionClient, groupCredentials } = await startClient();
  for (const group of service.groups.keys()) {
    await groupCredentials.setSessionCookie(group, "korvan_session=ended");
    // Some refusals come after the new session, and each takes the old one back.
    for (let i = 0; i < 10; i++) {
      service.switches.push({ match: `GET /g/${group}/api/tags`, times: 1, delayMs: i * 15 });
    }
  }
  const calls = ["sales", "logistika"].flatMap((group) =>
    Array.from({ length: 10 }, () => withWindowGroup(group, () => savrionClient.getTags())),
  );

  const names = (await Promise.all(calls)).map(({ items }) => items[0]?.name);
  expect(names).toEqual([...Array(10).fill("Договоры"), ...Array(10).fill("Маршруты")]);
  const signIns = service.log.map(({ path }) => path).filter((path) => path.endsWith("/auth/login"));
  expect(signIns.sort()).toEqual(["/g/logistika/auth/login", "/g/sales/auth/login"]);
});

test("a sign-in stores session and user with its group, and the active group's rights", async () => {
  const { savrionClient, groupCredentials, preferences } = await startClient();
  await withWindowGroup("logistika", () => savrionClient.login());
  expect(await preferences.getActiveUserIsAdmin()).toBe(false);
  expect(await groupCredentials.get("logistika")).toMatchObject({
    user_id_on_server: 2,
    user_name: "Анна Иванова",
    user_is_admin: 0,
    user_role: "Редактор",
    session_cookie: expect.stringMatching(/^korvan_session=[\w-]+$/),
  });

  await withWindowGroup("sales", () => savrionClient.login());
  expect(await preferences.getActiveUserIsAdmin()).toBe(true);
  expect((await groupCredentials.get("logistika"))?.user_id_on_server).toBe(2);
});

test.each([
  [{ id: 7, name: { first: "Анна" }, email: ["a@b.ru"], role: { name: 5 } }, { id: 7, role: null }, null],
  [{ id: 7, name: "", role: "Редактор" }, { id: 7, name: "", role: { name: "Редактор" } }, "Редактор"],
  ["ok", { id: null, role: null }, null],
])(
  "a sign-in answered with %j succeeds, and what is of a wrong kind is missing",
  async (answer, user, role) => {
    const { service, savrionClient, groupCredentials } = await startClient();
    const headers = { "Set-Cookie": "korvan_session=new" };
    service.switches.push({ match: "/auth/login", status: 200, headers, body: JSON.stringify(answer) });
    expect(await savrionClient.loginForGroup("sales")).toEqual({ name: null, email: null, ...user });
    expect(await groupCredentials.get("sales")).toMatchObject({
      session_cookie: "korvan_session=new",
      user_id_on_server: user.id,
      user_name: null,
      user_role: role,
    });
  },
);

test("after too many attempts no group of the server asks again for 65 seconds", async () => {
  const { service, savrionClient } = await startClient();
  service.switches.push({ match: "/auth/login", times: 1, status: 429 });
  const message =
    "Слишком много попыток входа подряд (429). Подождите около минуты — приложение повторит подключение само.";
  await expect(savrionClient.login()).rejects.toMatchObject({
    name: "AuthError",
    status: undefined,
    message,
  });
  await expect(withWindowGroup("logistika", () => savrionClient.login())).rejects.toThrow(message);
  expect(service.log).toHaveLength(1);

  const later = performance.now() + 65_000;
  vi.spyOn(performance, "now").mockReturnValue(later);
  expect(await savrionClient.login()).toMatchObject({ name: "Анна Иванова" });
});

test.each([
  {
    what: "a wrong password",
    password: "old",
    expected: {
      ...ACCOUNT,
      message:
        "Сессия истекла, а автоматический вход не удался: сервер не принял сохранённые email и пароль. Нажмите «Сменить вход» у этой группы — документы и чаты на этом компьютере останутся.",
    },
  },
  {
    what: "no password",
    password: "",
    expected: {
      name: "AuthError",
      message:
        "Нет учётных данных (пароль). Нажмите «Сменить вход» у этой группы — документы и чаты на этом компьютере останутся.",
    },
  },
])("a refused session with $what ends the call", async ({ password, expected }) => {
  const { savrionClient, groupCredentials, service } = await startClient();
  await groupCredentials.upsert("sales", { password });
  await expect(savrionClient.getTags()).rejects.toMatchObject(expected);

  // Nothing is remembered: with the right password the next call gets through.
  await groupCredentials.upsert("sales", { password: "korvan-demo" });
  expect((await savrionClient.getTags()).total).toBeGreaterThan(0);
  expect(service.log.filter(({ path }) => path.endsWith("/api/tags?page=1&limit=50"))).toHaveLength(3);
});

test.each([
  {
    answer: { status: 401 },
    expected: { ...ACCOUNT, message: "Неверный email или пароль — проверьте данные и попробуйте ещё раз" },
  },
  {
    answer: { status: 503, body: '{"detail":"maintenance"}' },
    expected: { name: "AuthError", status: 503, message: "Не удалось войти (код 503): maintenance" },
  },
  {
    answer: { status: 200, body: "{}" },
    expected: { name: "AuthError", message: "Login succeeded but no Set-Cookie returned" },
  },
  {
    // The password must not follow to wherever the answer points.
    answer: { status: 307, headers: { Location: "https://elsewhere.example/login" } },
    expected: { name: "ServerError", message: "Server 502: POST redirected to https://elsewhere.example" },
  },
])("a sign-in answered with $answer.status fails with its text", async ({ answer, expected }) => {
  const { service, savrionClient } = await startClient();
  service.switches.push(answer);
  const signIn = savrionClient.loginRaw(service.origin, "sales", "anna@example.org", "korvan-demo");
  await expect(signIn).rejects.toMatchObject(expected);
  expect(service.log).toHaveLength(1);
});

test("after a change of the login nobody gets the account whose sign-in is still under way", async () => {
  const { service, savrionClient, groupCredentials } = await startClient();
  service.switches.push({ match: "/auth/login", times: 1, delayMs: 500 });
  const late = savrionClient.login();
  await expect.poll(() => service.log.length).toBe(1);
  await groupCredentials.upsert("sales", { email: "d.sokolov@example.org" });
  expect(await savrionClient.login()).toMatchObject({ name: "Дмитрий Соколов" });
  await late;
});

test("a group removed during its sign-in stays removed", async () => {
  const { service, savrionClient, groupCredentials } = await startClient();
  service.switches.push({ match: "/auth/login", delayMs: 50 });
  const signIn = withWindowGroup("logistika", () => savrionClient.login());
  await expect.poll(() => service.log.length).toBe(1);
  await groupCredentials.delete("logistika");
  await signIn;
  expect(await groupCredentials.has("logistika")).toBe(false);
});
