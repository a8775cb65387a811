/*
 * Runs the client against the test service from `startClient` and checks both what calls return
 * and what was really sent, read from the last entry of `service.log`. The steps of each test
 * build on one another: a conference must be ended before joining it can fail, and links must be
 * created before they can be followed. Moving a step therefore changes what later ones find.
 */
import { expect, test } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";

test("a conference is planned, held and recorded", async () => {
  const { service, savrionClient } = await startClient();
  const { id, created_at } = await savrionClient.createConference({ title: "Итоги года" });
  expect(created_at).toMatch(/^20/);
  await savrionClient.updateConference(id, { title: "Итоги 2026", logout_url: "https://korvan.example" });
  await savrionClient.addConferenceTag(id, 1);
  await savrionClient.removeConferenceTag(id, 1);
  await savrionClient.addConferenceMember(id, 2);
  // Member 2 went in under the default role and stays; member 3 is added and removed as a watcher,
  // which is why `watchers` is expected to be empty below.
  await savrionClient.addConferenceMember(id, 3, "watchers");
  await savrionClient.removeConferenceMember(id, 3, "watchers");
  expect(await savrionClient.getConference(id)).toMatchObject({
    title: "Итоги 2026",
    moderators: [{ id: 2 }],
    watchers: [],
  });

  expect((await savrionClient.joinConference(id)).url).toContain(`/g/sales/room/${id}?`);
  await savrionClient.endConference(id);
  // Ending is not repeatable: the second call is refused with 409, and joining afterwards with
  // 410.
  await expect(savrionClient.endConference(id)).rejects.toMatchObject({ status: 409 });
  await expect(savrionClient.joinConference(id)).rejects.toThrow("Client 410: Conference has already ended");
  // This test has ended just one conference, so the count of 2 also rests on data that the test
  // service starts with.
  expect((await savrionClient.getConferences({ status: "ended" })).items).toHaveLength(2);
  expect((await savrionClient.getFrontConferences()).items).toMatchObject([{ access_level: "link" }]);
  expect((await savrionClient.getBbbServers()).servers).toHaveLength(1);
  await savrionClient.deleteConference(id);

  const playback_url = `https://rooms.example/playback/${"a".repeat(40)}-1`;
  const imported = await savrionClient.importConference({ playback_url });
  // Comparing the sent JSON shows that `title` and `description`, not given here, are absent from
  // the body and not sent as null.
  expect(JSON.parse(service.log.at(-1)?.body ?? "")).toEqual({ playback_url });
  await expect(savrionClient.importConference({ playback_url: "x" })).rejects.toThrow(
    /no bbb recording found/i,
  );
  const recordings = await savrionClient.getConferenceRecordings(imported.id);
  const recordingId = recordings[0]?.id ?? 0;
  await savrionClient.syncConferenceRecordings(imported.id);
  expect(await savrionClient.toggleRecordingPublish(imported.id, recordingId)).toEqual({
    state: "unpublished",
  });
  await savrionClient.transcribeConferenceRecording(imported.id, recordingId);
  await expect(savrionClient.transcribeConferenceRecording(imported.id, recordingId)).rejects.toMatchObject({
    status: 409,
  });
  // The only recording was handed over for transcription above, so nothing is left to queue and it
  // counts as skipped.
  expect(await savrionClient.transcribeAllConferenceRecordings(imported.id)).toEqual({
    queued: [],
    skipped: 1,
  });
  expect(await savrionClient.deleteRecording(imported.id, recordingId)).toBeNull();
  // An empty id is refused by `requireArgument` before a request is made.
  await expect(savrionClient.transcribeAllConferenceRecordings("")).rejects.toThrow("serverId required");
});

test("invite links lead in through the own group, another group, or without any", async () => {
  const { service, savrionClient, groupCredentials } = await startClient();
  const { origin } = service;
  // The service answers with whole links, while the calls take only the last segment.
  const hashOf = (link: string) => link.split("/").at(-1) ?? "";
  const guest = hashOf((await savrionClient.createConferenceGuestLink(3)).guest_url);
  const moderator = hashOf((await savrionClient.createConferenceModeratorLink(3)).moderator_url);
  const info = { id: 3, requires_password: true };
  const anna = { full_name: "Анна", password: "2027" };
  // A function, so that each use looks at the latest request and not at the one current here.
  const sent = () => service.log.at(-1)?.body;

  expect(await savrionClient.getGuestLinkInfo(guest)).toMatchObject(info);
  expect(await savrionClient.getModeratorLinkInfo(moderator)).toMatchObject(info);
  await expect(savrionClient.guestLinkJoin(guest, { full_name: "Анна" })).rejects.toMatchObject({
    status: 403,
  });
  expect((await savrionClient.guestLinkJoin(guest, anna)).url).toContain("/room/3");
  await savrionClient.moderatorLinkJoin(moderator, anna);
  // `anna` carries a password, yet a moderator's join must not send it.
  expect(sent()).toBe('{"full_name":"Анна"}');
  await savrionClient.claimGuestLink(guest);

  // Inside this window the client's own group is another one, so the same hash is unknown to the
  // plain call and found only by naming its group.
  await withWindowGroup("logistika", async () => {
    await expect(savrionClient.getGuestLinkInfo(guest)).rejects.toMatchObject({ status: 404 });
    expect(await savrionClient.linkInfoViaGroup("sales", "guest", guest)).toMatchObject(info);
    expect((await savrionClient.linkJoinViaGroup("sales", "guest", guest, anna)).url).toContain("/g/sales/");
    await savrionClient.linkJoinViaGroup("sales", "moderator", moderator, anna);
    expect(sent()).toBe('{"full_name":"Анна"}');
  });
  // The doubled slash checks that trailing slashes of the origin do not end up in the address.
  expect(await savrionClient.linkInfoAnonymous(`${origin}//`, "sales", "guest", guest)).toMatchObject(info);
  await savrionClient.linkJoinAnonymous(origin, "sales", "guest", guest, anna);
  // The client is signed in at this point; the anonymous call must still go without its cookie.
  expect(service.log.at(-1)?.headers).not.toHaveProperty("cookie");
  await expect(savrionClient.linkInfoAnonymous(origin, "sales", "guest", "a/b?")).rejects.toMatchObject({
    status: 404,
  });
  // The slash and question mark in the hash have to arrive escaped, or they would change the path
  // and begin a query.
  expect(service.log.at(-1)?.path).toBe("/g/sales/api/conferences/guest/a%2Fb%3F");

  // Another group's session is used as it is: neither renewed nor replaced.
  const signIns = service.log.filter(({ path }) => path.endsWith("/auth/login")).length;
  const before = await groupCredentials.get("sales");
  // Both calls below are to meet this 401. Its cookie is bait: had either call stored it, the
  // credentials would differ from `before`.
  service.switches.push({ status: 401, headers: { "Set-Cookie": "other=1" } });
  await expect(savrionClient.linkInfoViaGroup("sales", "guest", guest)).rejects.toMatchObject({
    name: "AuthError",
    status: undefined,
    message: "Сессия группы истекла",
  });
  await expect(savrionClient.linkInfoAnonymous(origin, "sales", "guest", guest)).rejects.toMatchObject({
    name: "ClientError",
    status: 401,
  });
  expect(await groupCredentials.get("sales")).toEqual(before);
  expect(service.log.filter(({ path }) => path.endsWith("/auth/login"))).toHaveLength(signIns);
  // No address is known for this group, so status 0 stands for a request that was never sent.
  await expect(savrionClient.linkInfoViaGroup("none", "guest", guest)).rejects.toMatchObject({
    name: "ClientError",
    status: 0,
    message: "Нет данных группы «none»",
  });
});
