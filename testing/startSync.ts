import { expect } from "vitest";
import { createSyncServices } from "../src/domain/services/sync/createSyncServices.ts";
import { inGroup } from "./connectClient.ts";
import { openTestGroupDb } from "./openTestGroupDb.ts";
import { startClient } from "./startClient.ts";

/** What is synced of the sales group, its database in memory, and the group as a service of its own has it. */
export async function startSync() {
  const { service, savrionClient, logged } = await startClient();
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const db = await openTestGroupDb();
  const told: { title: string; message: string }[] = [];
  const { tagSync, articleSync, documentSync, conferenceSync, dialogSync, ...services } = createSyncServices({
    openDb: async () => db,
    client: savrionClient,
    tellUser: (news) => void told.push(news),
  });

  /** Starts the run, and lets the user act while the service takes its time over the request. */
  async function actDuring<Result>(
    request: string,
    run: () => Promise<Result>,
    act: () => Promise<unknown>,
  ): Promise<Result> {
    service.switches.push({ match: request, times: 1, delayMs: 300 });
    const asked = service.log.length;
    const running = run();
    const isAsked = () =>
      service.log.slice(asked).some(({ method, path }) => `${method} ${path}`.includes(request));
    await expect.poll(isAsked).toBe(true);
    await act();
    return running;
  }

  return {
    ...services,
    tagSync: inGroup("sales", tagSync),
    articleSync: inGroup("sales", articleSync),
    documentSync: inGroup("sales", documentSync),
    conferenceSync: inGroup("sales", conferenceSync),
    dialogSync: inGroup("sales", dialogSync),
    db,
    group,
    service,
    logged,
    /** What the user has heard. */
    told,
    actDuring,
  };
}
