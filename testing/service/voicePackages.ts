/*
 * Serves voice files from the `voices` folder beside it, either whole or from a requested byte to
 * the end, and refuses with 404 what isn't there.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { Refusal, Reply, type RootCall, type Routes, root } from "./Route.ts";

const PACKAGES = join(import.meta.dirname, "voices");

/** The voices that the maker's server offers, as files of which one can ask for a part. */
export const voicePackageRoutes: Routes = {
  "GET /static/uploads/tts/:package/:file": root(sendFile),
  "GET /static/uploads/tts/:package/:folder/:file": root(sendFile),
};

function sendFile({ params, headers }: RootCall) {
  const path = join(PACKAGES, params.package ?? "", params.folder ?? "", params.file ?? "");
  if (!path.startsWith(PACKAGES) || !existsSync(path)) throw new Refusal(404, "Not Found");
  const content = readFileSync(path);
  // Only an open range such as `bytes=100-` counts. With any other form, or without the header,
  // `from` stays undefined and the whole file goes out.
  const [, from] = /^bytes=(\d+)-$/.exec(headers.range ?? "") ?? [];
  if (from === undefined) return new Reply(200, content);
  const start = Number(from);
  if (start >= content.length) return new Reply(416);
  // The last position is inclusive: 10 bytes asked for from 4 on give `bytes 4-9/10`.
  const range = `bytes ${start}-${content.length - 1}/${content.length}`;
  return new Reply(206, content.subarray(start), { "Content-Range": range });
}
