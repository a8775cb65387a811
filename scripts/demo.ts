import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { startServiceProcess } from "../testing/service/startServiceProcess.ts";

const root = join(import.meta.dirname, "..");
// The demo keeps everything here, so that it never touches the application that somebody works with.
const home = join(root, "build/demo");
const account = { email: "anna@example.org", password: "korvan-demo" };

/** Starts the stand-in service on this machine and the application with a sample group connected. */
export async function startDemo(args: string[]) {
  const { origin, caFile, browserSwitch, stop } = await startServiceProcess();
  process.once("exit", stop);
  rmSync(home, { recursive: true, force: true });
  prepareProfile(home, origin);

  console.log(`
The group «Вербокрай» is connected. Three questions worth asking «AI-помощник»:
  Какой срок поставки по договору с «Фанерным причалом»?
  Сколько мы заплатили в ноябре?
  Расскажи подробно, как прошёл IV квартал
A file that you upload is read within some seconds; then ask about it, too.

A second group waits to be connected in the application:
  link      ${origin}/g/sales
  e-mail    ${account.email}
  password  ${account.password}
`);
  const application = spawn(process.execPath, [join(root, "shell/start.mjs"), ...args], {
    // The questions above stay in sight: the log is of no use here, and warnings come by the other way.
    stdio: ["inherit", "ignore", "inherit"],
    env: {
      ...process.env,
      ...demoVariables({ origin, caFile }),
      KORVAN_BROWSER_SWITCHES: browserSwitch,
      APPDATA: home,
      XDG_CONFIG_HOME: home,
      XDG_DATA_HOME: join(home, "share"),
    },
  });
  for (const signal of ["SIGINT", "SIGTERM"] as const) process.on(signal, () => application.kill(signal));
  const [exitCode] = await once(application, "exit");
  process.exit(exitCode ?? 1);
}

export const demoVariables = ({ origin, caFile }: { origin: string; caFile: string }) => ({
  KORVAN_DEMO: "1",
  NODE_EXTRA_CA_CERTS: caFile,
  KORVAN_PUSH_SERVER: origin,
});

/** Connects a group before the first start. The service forgets everything when it ends, so each demo begins anew. */
export function prepareProfile(configFolder: string, origin: string) {
  const dataFolder = join(configFolder, process.platform === "win32" ? "Korvan" : "korvan");
  mkdirSync(dataFolder, { recursive: true });
  writeFileSync(
    join(configFolder, "user-dirs.dirs"),
    `XDG_DOCUMENTS_DIR="${join(configFolder, "Documents")}"\n`,
  );
  const office = {
    ...account,
    short_name: "verbokray",
    display_name: "Мастерская «Вербокрай»",
    base_url: origin,
    session_cookie: "",
  };
  // The application encrypts these records when it first writes them.
  const records = {
    qel_group_credentials_v1: JSON.stringify({ groups: { verbokray: office } }),
    qel_preferences_v1: JSON.stringify({ activeGroupId: office.short_name, updateHostOverride: origin }),
  };
  writeFileSync(join(dataFolder, "secure-store.json"), JSON.stringify(records));
}
