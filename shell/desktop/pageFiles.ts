import { readFile } from "node:fs/promises";
import { extname, join, normalize } from "node:path";
import type { DevToolsSession, EventParams } from "./DevToolsPipe.ts";

/** An address that exists nowhere: secure, the same at every start, and needing no server. */
export const PAGE_ORIGIN = "https://app.korvan.invalid";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".mp3": "audio/mpeg",
};

type PausedRequest = EventParams<"Fetch.requestPaused">;
type PageFile = { type: string; body: Buffer };

/** Answers the requests of a page for the built files of the window UI. */
export class PageFiles {
  readonly #folder: string;
  readonly #contentSecurityPolicy: string;
  /** An installer may replace the files while the application runs, and pages of another build would not fit it. */
  readonly #known = new Map<string, PageFile>();

  constructor(folder: string, contentSecurityPolicy: string) {
    this.#folder = folder;
    this.#contentSecurityPolicy = contentSecurityPolicy;
  }

  async answer(
    session: DevToolsSession,
    { requestId, request }: PausedRequest,
    pathname = new URL(request.url).pathname,
  ) {
    const file = await this.#read(pathname);
    session.post("Fetch.fulfillRequest", {
      requestId,
      responseCode: file ? 200 : 404,
      responseHeaders: [
        { name: "Content-Type", value: file?.type ?? "text/plain" },
        { name: "Content-Security-Policy", value: this.#contentSecurityPolicy },
        { name: "X-Content-Type-Options", value: "nosniff" },
        { name: "Cache-Control", value: "no-store" },
      ],
      body: file?.body.toString("base64") ?? "",
    });
  }

  /** Null when there is no such file, also for an address that names none. */
  async #read(pathname: string) {
    const known = this.#known.get(pathname);
    if (known) return known;
    try {
      const name = pathname === "/" ? "index.html" : decodeURIComponent(pathname);
      // `normalize` of an absolute path cannot climb out of the folder.
      const body = await readFile(join(this.#folder, normalize(`/${name}`)));
      const file = { type: TYPES[extname(name)] ?? "application/octet-stream", body };
      this.#known.set(pathname, file);
      return file;
    } catch {
      return null;
    }
  }
}
