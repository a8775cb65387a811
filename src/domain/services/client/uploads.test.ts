/*
 * Checks uploads from the form that leaves the client down to the pace of the socket. Most tests
 * go through startClient and read the multipart body back from service.log, or queue answers in
 * service.switches to see which error comes out. The test of slow uploads calls rawFetch directly
 * against a server of its own and moves a faked clock. The last two use real files on disk, opened
 * as a Blob, to check memory use and a file that changes too late.
 */
import { openAsBlob, truncateSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { NetworkError } from "../../utils/serviceErrors.ts";
import { rawFetch } from "./transport.ts";

const MIB = 1024 ** 2;
const file = { name: "Смета.txt", buffer: Buffer.from("Итого: 5 ₽"), mimeType: "text/plain" };

/** The part of the body that holds the file, and the parts before it by name. */
function partsOf(body: string) {
  // Splits at the boundary lines, the closing one included; the filter drops the empty strings
  // before the first and after the last.
  const parts = body.split(/\r?\n?--\S+(?:\r\n|--\r\n)/).filter(Boolean);
  // Relies on the file coming last in the form. The dot does not match a line break, so the
  // replacement cuts within the header line and leaves the value whole.
  return { file: parts.at(-1), fields: parts.slice(0, -1).map((part) => part.replace(/^.*name=/, "")) };
}

test("a document goes up as a form and comes back as it was", async () => {
  const { service, savrionClient } = await startClient();
  // A null description gives no field, the unnamed enable_graph_rag goes out as true, and the tag
  // ids become one field each in the given order.
  const { id } = await savrionClient.createDocument({
    file,
    description: null,
    content: "Итого",
    tag_ids: [2, 1],
  });
  const { headers, body } = service.log.at(-1) ?? {};
  expect(headers?.["content-type"]).toMatch(
    /^multipart\/form-data; boundary=----KorvanDesktop[0-9a-f]{20,}$/,
  );
  expect(partsOf(body ?? "")).toEqual({
    fields: [
      '"title"\r\n\r\nСмета.txt',
      '"content"\r\n\r\nИтого',
      '"enable_graph_rag"\r\n\r\ntrue',
      '"tag_ids"\r\n\r\n2',
      '"tag_ids"\r\n\r\n1',
    ],
    file:
      'Content-Disposition: form-data; name="file"; filename="upload.bin"; ' +
      `filename*=UTF-8''${encodeURIComponent("Смета.txt")}\r\nContent-Type: text/plain\r\n\r\nИтого: 5 ₽`,
  });
  expect(await savrionClient.getDocumentTags(id)).toMatchObject({ total: 2 });

  // The content may be a Blob as well as a Buffer.
  await savrionClient.uploadDocumentFile(id, { file: { ...file, buffer: new Blob(["Итого: 6 ₽"]) } });
  const { buffer, filename, mimeType } = await savrionClient.downloadDocumentBuffer(id);
  expect([buffer.toString(), filename, mimeType]).toEqual(["Итого: 6 ₽", "Смета.txt", "text/plain"]);
});

// A name may have 255 UTF-16 units, the ellipsis included: 296 x and ".pdf" become 250 + 1 + 4.
// The ending of 25 units in the third row is too long to be kept, and a dot at the very start
// begins no ending. With the emoji, a cut after 254 units would split the pair, so 253 x remain
// before the ellipsis.
test.each([
  { name: "a/b c.txt", expected: "a_b%20c.txt" },
  { name: `${"x".repeat(296)}.pdf`, expected: `${"x".repeat(250)}%E2%80%A6.pdf` },
  { name: `${"x".repeat(275)}.${"y".repeat(24)}`, expected: `${"x".repeat(254)}%E2%80%A6` },
  { name: `.${"x".repeat(299)}`, expected: `.${"x".repeat(253)}%E2%80%A6` },
  // Neither half of a character cut in two nor one that came without its half can be encoded.
  { name: `${"x".repeat(253)}👋.${"y".repeat(50)}`, expected: `${"x".repeat(253)}%E2%80%A6` },
  { name: "\uD83D.txt", expected: "%EF%BF%BD.txt" },
])("the name $name is sent as $expected", async ({ name, expected }) => {
  const { service, savrionClient } = await startClient();
  await savrionClient.createDocument({ file: { ...file, name }, title: "т".repeat(300) });
  const { body = "" } = service.log.at(-1) ?? {};
  expect(body.match(/filename\*=UTF-8''(.*)\r/)?.[1]).toBe(expected);
  // Titles are cut to 255 as well, but without an ellipsis.
  expect(partsOf(body).fields[0]).toBe(`"title"\r\n\r\n${"т".repeat(255)}`);
});

test("refused uploads say why", async () => {
  const { service, savrionClient } = await startClient();
  // 8 characters times 12 make 96, more than the 60 that the message shows.
  const title = "Договор ".repeat(12);
  const upload = () => savrionClient.createDocument({ file, title });
  await upload();
  await expect(upload()).rejects.toMatchObject({
    name: "ClientError",
    status: 409,
    message: `На сервере уже есть документ с названием «${title.slice(0, 60)}». Измените название и отправьте снова.`,
  });

  // Replaces the first switch instead of adding one, because an answer without "times" would stay
  // in force and hide the next.
  const answer = (status: number, body = "") =>
    service.switches.splice(0, 1, { match: "/api/documents", status, body });
  // The friendly message about the title belongs to createDocument alone; a new file version
  // passes on the JSON of the answer, as it has no "detail".
  answer(409, '{"code":"already_exists"}');
  await expect(savrionClient.uploadDocumentFile(1, { file })).rejects.toThrow(
    'Client 409: {"code":"already_exists"}',
  );
  answer(502);
  await expect(upload()).rejects.toMatchObject({
    name: "ServerError",
    message: "Server 502: сервер недоступен, попробуйте позже",
  });
  // The switch does not match the sign-in, which therefore succeeds. The upload is then repeated
  // once with a newly composed form, and the second 401 is final. Its empty body reads as null,
  // which is where the "null" in the message comes from.
  answer(401);
  const before = service.log.length;
  await expect(upload()).rejects.toMatchObject({
    name: "ClientError",
    status: 401,
    message: "Client 401: null",
  });
  expect(service.log.slice(before).map(({ path }) => path)).toEqual([
    "/g/sales/api/documents",
    "/g/sales/auth/login",
    "/g/sales/api/documents",
  ]);
  // An empty name is refused by requireArgument, before a form is composed.
  await expect(savrionClient.createDocument({ file: { ...file, name: "" } })).rejects.toThrow(
    "file.{uri,name} required",
  );
});

test("a file has arrived when the answer is too long to be read, but not when it breaks off", async () => {
  const { service, savrionClient } = await startClient();
  // The body stalls, so the declared length has to be enough to give up reading; waiting for the
  // end would never finish.
  const tooLong = { "Content-Length": String(64 * MIB + 1) };
  // The first switch serves both kinds of upload, then the second breaks off the answer to the
  // third call.
  service.switches.push(
    { times: 2, status: 201, body: "{}", headers: tooLong, fault: "stall-in-body" },
    { status: 201, body: "{}", fault: "drop-in-body" },
  );
  expect(await savrionClient.createDocument({ file })).toBeNull();
  expect(await savrionClient.uploadDocumentFile(1, { file })).toBeNull();
  await expect(savrionClient.createDocument({ file })).rejects.toThrow(NetworkError);
});

test("a slow upload that moves on is not cut, one that stands still is", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Only these two are faked, so that the sockets go on working in real time while the limit of
  // rawFetch follows the faked clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const passMinute = () => vi.advanceTimersByTime(60_000);
  let minutes = 0;
  // Client and server share one process and so one clock: the server lets a minute pass and
  // thereby ages the timer in rawFetch.
  const server = createServer(async (request, response) => {
    let read = 0;
    if (request.url === "/slow") {
      for await (const { length } of request) {
        // More lies between two of these than a connection holds on its way.
        if (Math.floor(read / (10 * MIB)) < Math.floor((read + length) / (10 * MIB))) {
          // Happens at every 10 MiB, so five times for 50 MiB. The pieces sent in between have
          // restarted the timer, which therefore never reaches 90 seconds.
          passMinute();
          minutes++;
        }
        read += length;
      }
      response.end(String(read));
    } else {
      // Two minutes go by with nothing read and no answer given, which is more than the limit
      // allows.
      passMinute();
      passMinute();
    }
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    // close() alone would wait for connections that are still in use.
    server.closeAllConnections();
    server.close();
  });
  const upload = (path: string) => {
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;
    // The limit of 90 seconds lies between one step of the clock and two, so a single minute is
    // survived and two in a row are not.
    return rawFetch(address, { method: "POST", body: new Blob([Buffer.alloc(50 * MIB)]) }, 90_000);
  };

  expect(await (await upload("/slow")).text()).toBe(String(50 * MIB));
  // Five minutes in total, far beyond the limit, prove that the limit does not apply to the whole
  // upload.
  expect(minutes).toBe(5);
  await expect(upload("/silent")).rejects.toThrow("Request timed out after 90000ms: ");
});

test("a large file is sent from the disk without taking memory", async () => {
  const { service, savrionClient } = await startClient();
  const path = join(temporaryFolder(), "film.mp4");
  writeFileSync(path, "");
  // Lengthens the empty file to 300 MiB without building its content in memory, which would spoil
  // the measurement.
  truncateSync(path, 300 * MIB);
  service.switches.push({ match: "/api/documents", status: 200, body: "{}" });
  const before = process.memoryUsage.rss();
  let most = before;
  // Samples the memory during the upload, since a peak could be over by the time the call returns.
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 5);
  await savrionClient.createDocument({ file: { name: "film.mp4", buffer: await openAsBlob(path) } });
  clearInterval(watch);

  // The form around the file adds to its size, hence more than 300 MiB.
  expect(Number(service.log.at(-1)?.headers["content-length"])).toBeGreaterThan(300 * MIB);
  expect((most - before) / MIB).toBeLessThan(100);
});

test("a file that changes while it is sent is no fault of the network", async () => {
  const { savrionClient } = await startClient();
  const path = join(temporaryFolder(), "a.txt");
  writeFileSync(path, "before");
  const buffer = await openAsBlob(path);
  // The Blob belongs to the file as it was when opened. Now that 6 bytes have become 10, reading
  // it fails with NotReadableError, which rawFetch reports as a ClientError instead of a
  // NetworkError.
  writeFileSync(path, "afterwards");
  await expect(savrionClient.createDocument({ file: { ...file, buffer } })).rejects.toMatchObject({
    name: "ClientError",
    message: "Файл изменился или исчез, пока отправлялся — попробуйте ещё раз",
  });
});
