import { startApp } from "./driver/startApp.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startService } from "./service/startService.ts";

type Service = Pick<Awaited<ReturnType<typeof startService>>, "origin" | "caFile" | "browserSwitch">;

/** The real application with the sales group connected, whose administrator Anna is, and the service behind it. */
export async function startSignedIn() {
  const service = await startService();
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const { app, page } = await signIn(service);
  return {
    page,
    service,
    group,
    async stop() {
      await app.stop();
      await service.stop();
    },
  };
}

/** The same for a service that runs already. */
export async function signIn(
  { origin, caFile, browserSwitch }: Service,
  { display }: Pick<Parameters<typeof startApp>[0] & object, "display"> = {},
) {
  // The rooms of conferences are pages of the service itself.
  const switches = `--remote-debugging-port=0 ${browserSwitch}`;
  const app = await startApp({
    display,
    env: { NODE_EXTRA_CA_CERTS: caFile, KORVAN_BROWSER_SWITCHES: switches },
  });
  const page = app.mainPage;
  const account = { link: `${origin}/g/sales`, email: "anna@example.org", password: SAMPLE_PASSWORD };
  await page.evaluate((request) => window.desktop.domain("connectGroup", request), account);
  await page.reload();
  await page.getByRole("button", { name: "Не сейчас" }).click();
  return { app, page };
}
