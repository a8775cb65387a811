import type { TestProject } from "vitest/node";
import { startPageServer } from "./startPageServer.ts";

declare module "vitest" {
  interface ProvidedContext {
    pagesAddress: string;
  }
}

/** Serves the pages to all test files until the last has ended. */
export default async function servePages(project: TestProject) {
  const server = await startPageServer();
  project.provide("pagesAddress", server.address);
  return server.stop;
}
