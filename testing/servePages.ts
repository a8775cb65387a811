import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build, preview } from "vite";
import type { TestProject } from "vitest/node";

declare module "vitest" {
  interface ProvidedContext {
    pagesAddress: string;
  }
}

/** Builds the window UI and the kit once for all test files and serves them until the last has ended. */
export default async function servePages(project: TestProject) {
  const outDir = await mkdtemp(join(tmpdir(), "korvan-pages-"));
  const pages = join(import.meta.dirname, "../src/renderer");
  const rolldownOptions = { input: [join(pages, "index.html"), join(pages, "kit.html")] };
  await build({ logLevel: "error", build: { outDir, rolldownOptions } });
  const server = await preview({ build: { outDir }, preview: { port: 0 } });
  project.provide("pagesAddress", server.resolvedUrls?.local[0] ?? "");
  return async () => {
    await server.close();
    await rm(outDir, { recursive: true });
  };
}
