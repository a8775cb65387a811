import { readFileSync } from "node:fs";
import { setDefaultCACertificates } from "node:tls";
import { onTestFinished } from "vitest";
import { startService } from "./service/startService.ts";

/** A service that lasts as long as the test and that this process trusts. */
export async function startTrustedService() {
  const service = await startService();
  onTestFinished(() => service.stop());
  // Nobody else is talked to, and with all the usual authorities each connection takes four times as long.
  setDefaultCACertificates([readFileSync(service.caFile, "utf8")]);
  return service;
}
