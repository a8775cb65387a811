/*
 * Runs the application behind a local proxy and checks which connections go through it. The proxy
 * notes each requested address in `asked`, turns away whoever has no password, and joins the
 * others to the test service. The test first connects a group by its public name and compares
 * `asked` with the names it expects. Then it opens the proxy's own page as a conference room, and
 * last it connects a group by the service's local address, which must not turn up in `asked`.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { startApp } from "./driver/startApp.ts";
import { SAMPLE_PASSWORD } from "./service/sampleGroups.ts";
import { startService } from "./service/startService.ts";

const PROXY_LOGIN = "anna:proxy-secret";
const ROOM = "/g/sales/room/1";

/** The only way out of a company: it wants a password and leads every name to the service. */
async function startProxy(origin: string) {
  const asked: string[] = [];
  const login = `Basic ${Buffer.from(PROXY_LOGIN).toString("base64")}`;
  // Opened itself, it shows a page of which only a part comes from outside, after a request of the browser's own.
  const page = `<script>fetch("https://korvan.example${ROOM}", { method: "PUT" })</script>`;
  const proxy = createServer((_request, response) => {
    response.setHeader("Content-Type", "text/html");
    response.end(page);
  }).on("connect", ({ url, headers }, client, head) => {
    // Noted before the password is checked, so an attempt that is refused and then repeated with
    // the password stands here twice. That is why the test compares sets.
    asked.push(url ?? "");
    // The browser breaks off what was refused.
    client.on("error", () => client.destroy());
    if (headers["proxy-authorization"] !== login) {
      client.end("HTTP/1.1 407 Proxy Authentication Required\r\nProxy-Authenticate: Basic\r\n\r\n");
      return;
    }
    // Only the port comes from `origin`; the name that was asked for plays no part. So
    // `korvan.example` and `push.korvan.example` need no entry in any name service.
    const server = connect(Number(new URL(origin).port), "127.0.0.1", () => {
      client.write("HTTP/1.1 200 Connection established\r\n\r\n");
      // `head` holds bytes that arrived right behind the CONNECT request. They have already been
      // taken from the socket, so `pipe` would not pass them on.
      server.write(head);
      server.pipe(client).pipe(server);
    });
    // Each side takes the other down with it. A socket error without a listener would end the test
    // process.
    client.on("error", () => server.destroy());
    server.on("error", () => client.destroy());
  });
  // Port 0 lets the system pick a free one, which can be read only after "listening".
  proxy.listen(0, "127.0.0.1");
  await once(proxy, "listening");
  onTestFinished(() => void proxy.close());
  return { asked, address: `${PROXY_LOGIN}@127.0.0.1:${(proxy.address() as AddressInfo).port}` };
}

test("everything comes through the company's proxy, whose authority only the system knows", async () => {
  const service = await startService();
  onTestFinished(() => service.stop());
  const proxy = await startProxy(service.origin);
  await using app = await startApp({
    display: "virtual",
    env: {
      SSL_CERT_FILE: service.caFile,
      HTTPS_PROXY: proxy.address,
      NO_PROXY: undefined,
      KORVAN_BROWSER_SWITCHES: `--remote-debugging-port=0 ${service.browserSwitch}`,
      // A link starts the application without the commands of the project.
      NODE_USE_SYSTEM_CA: undefined,
    },
  });
  const call = (command: string, payload?: unknown) =>
    app.mainPage.evaluate(([name, value]) => window.desktop.domain(name, value), [command, payload] as const);

  const login = { email: "anna@example.org", password: SAMPLE_PASSWORD };
  await call("connectGroup", { link: "https://korvan.example/g/sales", ...login });
  // Waiting for the push connection makes sure that its name is in `asked` before the comparison
  // below.
  await expect.poll(() => service.push.connections).toBe(1);
  expect(await call("updates.checkNow")).toMatchObject({ status: "no-data" });
  expect(new Set(proxy.asked)).toEqual(new Set(["korvan.example:443", "push.korvan.example:443"]));

  const open = (url: string) => window.desktop.openConferenceRoom(url, 1, 1);
  expect(await app.mainPage.evaluate(open, `http://${proxy.address}`)).toEqual({ ok: true });
  // A PUT to another origin makes the browser ask with OPTIONS first. Only the path is compared,
  // so that request is enough.
  await expect.poll(() => service.log.some(({ path }) => path === ROOM)).toBe(true);

  // This computer is reached without it.
  await call("connectGroup", { link: `${service.origin}/g/logistika`, ...login });
  expect(proxy.asked.filter((address) => address.startsWith("127."))).toEqual([]);
  // The password went in through the environment and again through the address of the room;
  // neither may carry it into the output or the log.
  expect(app.output() + app.log()).not.toContain("proxy-secret");
});
