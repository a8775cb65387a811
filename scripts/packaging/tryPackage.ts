import { execFileSync } from "node:child_process";
import { existsSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { CONTRACT, drawPage } from "../../testing/drawPage.ts";
import { type RunningApp, startApp } from "../../testing/driver/startApp.ts";
import { makePdf } from "../../testing/makePdf.ts";
import { installDebianPackages } from "../installPackages.mjs";

const PROGRAM = "/opt/korvan/korvan";

/**
 * Installs a package as its users do, opens the application once, has it read files, and removes it again. Needs root
 * rights.
 */
export async function tryPackage(debianPackage: string) {
  if (existsSync(PROGRAM)) throw new Error("Korvan is installed here already, and would be removed");
  installDebianPackages([resolve(debianPackage)]);
  if (!existsSync(PROGRAM)) throw new Error("The package could not be installed");
  try {
    await using app = await startApp({ command: [PROGRAM], display: "virtual" });
    await app.mainPage.getByRole("heading", { name: "Первое подключение" }).waitFor();
    console.log("The installed application shows its first screen");
    await proposeTitles(app);
    console.log("Its background processes read a scan and a PDF");
  } finally {
    execFileSync("apt-get", ["-qq", "-y", "remove", "korvan"], { stdio: ["ignore", "ignore", "inherit"] });
  }
  if (existsSync(PROGRAM)) throw new Error("Korvan is still there after its removal");
}

/** Each kind of file is read by a process of its own, from files that were joined for the package. */
async function proposeTitles({ mainPage, homeFolder }: RunningApp) {
  const scan = join(homeFolder, "1.png");
  await drawPage(CONTRACT).png().toFile(scan);
  const pdf = join(homeFolder, "2.pdf");
  writeFileSync(pdf, makePdf([[{ text: "Delivery contract No. 27", y: 700 }]]));
  const answer = await mainPage.evaluate(
    (paths) => window.desktop.domain("docs.suggestNames", { files: paths.map((path) => ({ path })) }),
    [scan, pdf],
  );
  const titles = (answer as { title: string }[]).map(({ title }) => title);
  if (!titles[0]?.startsWith("ДОГОВОР ПОСТАВКИ № 15") || titles[1] !== "Delivery contract No. 27") {
    throw new Error(`The installed application proposes other titles: ${JSON.stringify(titles)}`);
  }
}
