import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build, preview } from "vite";

/** Builds the window UI and the kit as users get them, and serves them. */
export async function startPageServer() {
  const outDir = await mkdtemp(join(tmpdir(), "korvan-pages-"));
  const pages = join(import.meta.dirname, "../src/renderer");
  const rolldownOptions = { input: [join(pages, "index.html"), join(pages, "kit.html")] };
  // The test runner has set it to "test", which would bring the slower build of React.
  const { NODE_ENV = "production" } = process.env;
  process.env.NODE_ENV = "production";
  await build({ logLevel: "error", build: { outDir, rolldownOptions } });
  process.env.NODE_ENV = NODE_ENV;
  const server = await preview({ build: { outDir }, preview: { port: 0 } });
  return {
    address: server.resolvedUrls?.local[0] ?? "",
    async stop() {
      await server.close();
      await rm(outDir, { recursive: true });
    },
  };
}
