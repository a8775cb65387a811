import { vi } from "vitest";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startDomain } from "./startDomain.ts";
import { startTrustedService } from "./startTrustedService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/**
 * A service of its own and the domain layer with both sample groups connected, as Anna, "sales" being the active
 * one. Nobody has signed in yet. What is written to the log stays out of the test's output.
 */
export async function startConnectedDomain() {
  const service = await startTrustedService();
  const lines = [vi.spyOn(console, "log"), vi.spyOn(console, "warn")].map((spy) =>
    spy.mockImplementation(() => {}),
  );
  const domain = await startDomain(temporaryFolder());
  // From the modules that the domain layer has loaded: an earlier copy would know nothing of its calls.
  const { withWindowGroup } = await import("../src/domain/services/groups/WindowGroupContext.ts");
  for (const shortName of service.groups.keys()) {
    await domain.groupCredentials.upsert(shortName, {
      base_url: service.origin,
      email: "anna@example.org",
      password: SAMPLE_PASSWORD,
    });
  }
  await domain.preferences.save({ activeGroupId: "sales" });
  return {
    ...domain,
    service,
    withWindowGroup,
    /** Everything that was logged, as one text. */
    logged: () => lines.flatMap((spy) => spy.mock.calls).join("\n"),
  };
}
