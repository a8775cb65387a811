import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FileSystem } from "./FileSystem.ts";

function createFiles() {
  const dataFolder = temporaryFolder();
  return { files: new FileSystem({ dataFolder }), folder: `file://${dataFolder}/` };
}

test("files are written, copied, moved and removed by path or file address", async () => {
  const { files, folder } = createFiles();
  // These bytes are not valid UTF-8, so they survive only if both writing and reading apply the
  // base64 encoding.
  const bytes = Buffer.from([0, 255, 128]).toString("base64");
  await files.writeAsStringAsync(`${folder}a/b.bin`, bytes, { encoding: "base64" });
  await files.copyAsync({ from: `${folder}a`, to: `${folder}copies/a` });
  await files.moveAsync({ from: `${folder}a/b.bin`, to: `${folder}moved/b.bin` });
  // An empty address makes this a no-op, so "nothing" is missing from the listing below.
  await files.copyAsync({ from: "", to: `${folder}nothing` });

  expect(await files.readAsStringAsync(`${folder}copies/a/b.bin`, { encoding: "base64" })).toBe(bytes);
  expect(await files.getInfoAsync(`${folder}moved/b.bin`)).toMatchObject({ exists: true, size: 3 });
  await files.deleteAsync(`${folder}copies`);
  // Deleting what is already gone must not fail.
  await files.deleteAsync(`${folder}copies`);
  expect((await files.readDirectoryAsync(folder)).sort()).toEqual(["a", "documents", "moved"]);
  const missing = `${folder}a/b.bin`;
  expect(await files.getInfoAsync(missing)).toEqual({
    exists: false,
    isDirectory: false,
    uri: missing,
    size: 0,
  });
  await expect(files.moveAsync({ from: folder })).rejects.toThrow("moveAsync: from/to required");
});

test("of several writers of a file the last one wins, however long its name is", async () => {
  const { files, folder } = createFiles();
  // 125 letters of two bytes and ".pdf" make 254 bytes, one below the usual limit of 255 for a
  // name. A temporary name that merely lengthened this one would not fit.
  const address = `${folder}${"я".repeat(125)}.pdf`;
  const texts = ["first", "second", "third"].map((text) => text.repeat(100_000));
  await Promise.all(texts.map((text) => files.writeAsStringAsync(address, text)));
  expect(await files.readAsStringAsync(address)).toBe(texts[2]);
  // The file and "documents"; a temporary file left beside them would be a third.
  expect((await files.readDirectoryAsync(folder)).length).toBe(2);
});

test("a download follows redirects and keeps the body of a refusal", async () => {
  const { files, folder } = createFiles();
  const server = createServer((request, response) => {
    // The redirect has a body of its own, which must not end up in the target.
    if (request.url === "/moved") response.writeHead(302, { location: "/file" }).end("moved");
    else if (request.url === "/file") response.writeHead(200, { "x-kind": "file" }).end("contents");
    else response.writeHead(404).end("no such file");
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const target = `${folder}downloads/file`;

  const moved = await files.downloadAsync(`${origin}/moved`, target);
  expect(moved).toMatchObject({ uri: target, status: 200, headers: { "x-kind": "file" }, md5: null });
  expect(await files.readAsStringAsync(target)).toBe("contents");
  // A 404 resolves like any other answer, and its body replaces the earlier contents.
  expect((await files.downloadAsync(`${origin}/other`, target)).status).toBe(404);
  expect(await files.readAsStringAsync(target)).toBe("no such file");
});
