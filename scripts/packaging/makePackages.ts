import { execFileSync } from "node:child_process";
import { chmodSync, cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { WAYLAND_APP_ID } from "../../shell/desktop/BrowserProcess.ts";
import { linuxPackageEntry } from "../../shell/native/desktopEntry.ts";
import { writeInstallation } from "./writeInstallation.ts";
import { writePatch } from "./writePatch.ts";

const root = join(import.meta.dirname, "../..");
const packagesFolder = join(root, "build/packages");
const INSTALLATION = "opt/korvan";
const ARCHITECTURES: Record<string, string> = { x64: "amd64", arm64: "arm64" };

/**
 * A browser of the system gets its security updates from there. Ubuntu's own Chromium is not among them: it is shut in
 * and can't read the folder that the application gives it.
 */
const BROWSERS = "google-chrome-stable | microsoft-edge-stable";
const DEPENDS = [
  `chromium | ${BROWSERS}`,
  "espeak-ng-data",
  "libatomic1",
  "libc6 (>= 2.32)",
  "libespeak-ng1",
  "libgcc-s1",
  "libstdc++6",
  "xdg-utils",
];

/**
 * Makes the Debian package and, with `--since` and an earlier package, the patch between the two. `--build` gives the
 * new one another number than `package.json`.
 */
export async function makePackages(args: string[]) {
  const { values } = parseArgs({ args, options: { build: { type: "string" }, since: { type: "string" } } });
  const own = JSON.parse(readFileSync(join(root, "package.json"), "utf8"));
  const build = Number(values.build ?? own.build);
  if (!Number.isInteger(build) || build < 1) throw new Error(`Not a build number: ${values.build}`);

  mkdirSync(packagesFolder, { recursive: true });
  const work = mkdtempSync(join(tmpdir(), "korvan-package-"));
  try {
    const debianPackage = await makeDebianPackage(join(work, "package"), { version: own.version, build });
    console.log(`Package: ${debianPackage}`);
    if (values.since) makePatch(work, values.since, debianPackage);
  } finally {
    rmSync(work, { recursive: true, force: true });
  }
}

async function makeDebianPackage(folder: string, { version, build }: { version: string; build: number }) {
  await writeInstallation(join(folder, INSTALLATION), build);
  const icons = join(folder, "usr/share/icons/hicolor/scalable/apps");
  cpSync(join(root, "src/renderer/public/icon.svg"), join(icons, "korvan.svg"));
  // Under X11 the windows bear the name of the file.
  const menuEntry = linuxPackageEntry(`/${INSTALLATION}/korvan`, WAYLAND_APP_ID);
  writeFile(join(folder, "usr/share/applications"), "korvan.desktop", menuEntry);

  const [size] = execFileSync("du", ["-sk", folder], { encoding: "utf8" }).split("\t");
  const control = {
    Package: "korvan",
    Version: `${version}-${build}`,
    Architecture: ARCHITECTURES[process.arch],
    Maintainer: "Korvan <support@korvan.example>",
    "Installed-Size": size,
    Depends: DEPENDS.join(", "),
    // The first brings Russian texts of date fields and file dialogs, which the other browsers have already; the second
    // tells browsers whose the links of the application are; the third shows the desktop's own file dialog, which takes
    // files at a double click.
    Recommends: `chromium-l10n | ${BROWSERS}, desktop-file-utils, zenity | kdialog`,
    Section: "misc",
    Priority: "optional",
    Description: "Настольное приложение Korvan",
  };
  const lines = Object.entries(control).map(([name, value]) => `${name}: ${value}\n`);
  writeFile(join(folder, "DEBIAN"), "control", lines.join(""));
  // Whatever rights the files have here. A patch knows none, so only what it can't change may be executable.
  execFileSync("chmod", ["-R", "a-x,a+rX,u+w,go-w", folder]);
  for (const program of ["korvan", "node"]) chmodSync(join(folder, INSTALLATION, program), 0o755);

  const file = join(packagesFolder, `korvan-desktop-${version}-build${build}.deb`);
  // The usual compression takes minutes.
  const args = ["--root-owner-group", "-Zzstd", "--build", folder, file];
  execFileSync("dpkg-deb", args, { stdio: ["ignore", "ignore", "inherit"] });
  return file;
}

function makePatch(work: string, earlierPackage: string, laterPackage: string) {
  const from = unpack(earlierPackage, join(work, "earlier"));
  const to = unpack(laterPackage, join(work, "later"));
  if (from.build >= to.build) throw new Error(`Build ${from.build} is not earlier than build ${to.build}`);
  const file = join(packagesFolder, `korvan-update_${from.build}-${to.build}_linux.tar.gz`);
  rmSync(file, { force: true });
  const obstacles =
    from.depends === to.depends ? writePatch(file, `${INSTALLATION}/resources`, from, to) : ["Depends"];
  console.log(
    obstacles.length > 0 ? `No patch, because it can't change: ${obstacles.join(", ")}` : `Patch: ${file}`,
  );
}

function unpack(debianPackage: string, folder: string) {
  execFileSync("dpkg-deb", ["--extract", debianPackage, folder]);
  const field = (name: string) =>
    execFileSync("dpkg-deb", ["--field", debianPackage, name], { encoding: "utf8" }).trim();
  const [version = "", build] = field("Version").split("-");
  return { folder, version, build: Number(build), depends: field("Depends") };
}

function writeFile(folder: string, name: string, text: string) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), text);
}
