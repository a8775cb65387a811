/*
 * Drives the invite-link commands through dispatch against a sample service, with "sales" as the
 * active group and "logistika" as another connected one. The tests hand what conf.linkInfo
 * answers, viaGroup or anon, on to conf.linkJoin, since that choice decides whether the user
 * enters as a member or as a guest. Several then read the service's request log to prove which
 * groups were asked and what was sent.
 */
import { expect, test } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";
import { MAKER_ADDRESS } from "../domain/utils/settings.ts";

async function startLinks() {
  const domain = await startCommands();
  const { dispatch, service } = domain;
  // Only a session finds links of another group.
  await domain.withWindowGroup("logistika", () => dispatch("tags.sync"));
  const [meeting] = service.groups.get("logistika")?.conferences ?? [];
  // A conference with a guest password is needed for the test that is first refused and then let
  // in.
  const presentation = service.groups.get("sales")?.conferences.find(({ guest_password }) => guest_password);
  if (!meeting || !presentation) throw new Error("The sample groups have changed");
  return { ...domain, meeting, presentation };
}

test("a link of another group is found there, and entered as a member of it", async () => {
  const { dispatch, service, preferences, meeting } = await startLinks();
  // Without a /g/ part the link names no group, so the window's own group is asked first, and its
  // "not found" passes the search on to the others. For the same reason browserUrl stays null.
  const url = `${service.origin}/moderator/${meeting.moderator_link_hash}`;
  const { viaGroup, info, browserUrl } = await dispatch("conf.linkInfo", { url });
  expect({ viaGroup, title: info?.title, browserUrl }).toEqual({
    viaGroup: "logistika",
    title: meeting.title,
    browserUrl: null,
  });
  const room = await dispatch("conf.linkJoin", { url, fullName: " Анна ", viaGroup });
  expect(room.url).toContain("/g/logistika/room/");
  expect((await preferences.load()).activeGroupId).toBe("sales");
});

test("a link of a group that is not connected is entered as a guest, at a server of the service only", async () => {
  const { dispatch, service, groupManager, meeting } = await startLinks();
  // With no connected group left to match the name in the link, the lookup goes on to the
  // anonymous request.
  await groupManager.removeConnection("logistika");
  const path = `/g/logistika/conferences/guest/${meeting.guest_link_hash}`;
  const url = `${service.origin.replace("//", "//www.")}${path}`;
  const { anon, browserUrl } = await dispatch("conf.linkInfo", { url });
  expect({ anon, browserUrl }).toEqual({
    anon: { origin: service.origin, group: "logistika" },
    browserUrl: url,
  });
  const room = await dispatch("conf.linkJoin", { url, fullName: "Анна", anon });
  expect(room.url).toContain("/g/logistika/room/");
  // The join is the last request logged; a guest's must not carry the session of a connected
  // group.
  expect(service.log.at(-1)?.headers.cookie).toBeUndefined();

  const foreign = `https://evil.example${path}`;
  const invalid = "Ссылка недействительна или устарела";
  await expect(dispatch("conf.linkInfo", { url: foreign })).rejects.toThrow(invalid);
  // The valid anon doesn't help here: the join takes just the group from it and works out the
  // origin from the url again.
  await expect(dispatch("conf.linkJoin", { url: foreign, fullName: "Анна", anon })).rejects.toThrow(invalid);
});

test("a link that names a connected group is shown to that one only", async () => {
  const { dispatch, service, groupCredentials, meeting } = await startLinks();
  const askedFor = async (url: string) => {
    const count = service.log.length;
    const { viaGroup, anon } = await dispatch("conf.linkInfo", { url });
    // "/g/logistika/conferences" splits into "", "g", "logistika", so index 2 is the group that
    // was asked.
    const asked = service.log.slice(count).map(({ path }) => path.split("/")[2]);
    return { viaGroup, isGuest: anon !== undefined, asked };
  };
  const path = `conferences/guest/${meeting.guest_link_hash}`;
  const url = `${service.origin}/g/logistika/${path}`;
  const wrapped = `https://away.example/?to=${url}`;
  // «Скопировать ссылку для приложения»
  const redirect = `${MAKER_ADDRESS}/korvan-conf?u=${encodeURIComponent(url)}`;
  const appLink = `korvan://conference?h=${meeting.guest_link_hash}&k=guest`;
  // The app link carries a hash but no group, so other groups may be asked as well and asked is
  // left unchecked.
  expect(await askedFor(appLink)).toMatchObject({ viaGroup: "logistika" });
  for (const text of [redirect, url, `Приходите: ${url}`, wrapped, `korvan.example/g/Logistika/${path}`]) {
    expect(await askedFor(text)).toEqual({ viaGroup: "logistika", isGuest: false, asked: ["logistika"] });
  }
  // The second address begins with the service's origin, but there it is the user part before "@"
  // and the host is another. browserUrl needs "/g/" right after the server, which neither has.
  for (const foreign of [wrapped, `${service.origin}@evil.example/?to=${url}`]) {
    expect(await dispatch("conf.linkInfo", { url: foreign })).toMatchObject({ browserUrl: null });
  }

  // Any server could take part under the name.
  await groupCredentials.update("logistika", { base_url: "https://elsewhere.example" });
  expect(await askedFor(url)).toEqual({ viaGroup: undefined, isGuest: true, asked: ["logistika"] });

  // Names of such groups are read as no part of the link.
  const team = service.groups.get("logistika");
  // Both names share one group's data, so the same guest hash is known under the new name too.
  if (team) service.groups.set("my-team", team);
  await groupCredentials.upsert("my-team", { base_url: service.origin });
  expect(await askedFor(`${service.origin}/g/my-team/${path}`)).toEqual({
    viaGroup: "my-team",
    isGuest: false,
    asked: ["my-team"],
  });
});

test("a link of the group itself asks for the password, and can be kept", async () => {
  const { dispatch, service, presentation } = await startLinks();
  const url = `Приходите: ${service.origin}/g/sales/conferences/guest/${presentation.guest_link_hash}`;
  expect(await dispatch("conf.linkInfo", { url })).toMatchObject({
    group: "sales",
    info: { requires_password: true },
    browserUrl: null,
  });
  const guest = { url, fullName: "Анна" };
  // A 403 from the join is turned into this message.
  await expect(dispatch("conf.linkJoin", guest)).rejects.toThrow("Неверный пароль для входа");
  await dispatch("conf.linkJoin", { ...guest, password: "2027" });
  await dispatch("conf.linkClaim", { url });
  // The claim waits for a pull of the list, so this local reading finds the conference without a
  // refresh.
  expect(await dispatch("conf.list", { search: presentation.title })).toHaveLength(1);
});

// Five characters are not taken for a hash, six are. The second link is then looked up, and as it
// names no group, the search ends without a guest request.
test.each([
  { url: "https://korvan.example/guest/abcde", error: "Это не ссылка на видеоконференцию" },
  { url: "https://korvan.example/guest/abcdef", error: "Не удалось найти эту видеоконференцию" },
])("$url: $error", async ({ url, error }) => {
  const { dispatch } = await startCommands();
  await expect(dispatch("conf.linkInfo", { url })).rejects.toThrow(error);
});
