import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../testing/temporaryFolder.ts";

const { platform, arch } = process;
const bundler = { "node_modules/bundler": { version: "2.0.0" } };
const program = { "node_modules/program": { version: "1.0.0", optional: true, os: [platform], cpu: [arch] } };
const foreign = { "node_modules/foreign": { version: "1.0.0", optional: true, os: ["aix"] } };
const wanted = { "": {}, ...bundler, ...program, ...foreign };

test.each([
  { what: "what npm has installed", installed: { ...bundler, ...program }, prints: "the command" },
  { what: "a folder without packages", installed: null, prints: "npm ci" },
  { what: "a package that npm left out", installed: bundler, prints: "npm install" },
  {
    what: "another version",
    installed: { ...program, "node_modules/bundler": { version: "1.0.0" } },
    prints: "npm install",
  },
  { what: "no library for the runtime", installed: null, libraries: "", prints: "install libatomic1" },
  { what: "an old Node", installed: null, node: "20.18.3", prints: "Korvan needs Node.js 22.12 or later" },
])("a command that finds $what: $prints", ({ prints, ...found }) => {
  const { installed, libraries = "libatomic.so.1", node = process.versions.node } = found;
  const folder = temporaryFolder();
  const write = (file: string, text: string) => {
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    writeFileSync(join(folder, file), text, { mode: 0o755 });
  };
  for (const file of ["run.mjs", "installPackages.mjs"]) {
    cpSync(join(import.meta.dirname, file), join(folder, "scripts", file));
  }
  write("package-lock.json", JSON.stringify({ packages: wanted }));
  if (installed) write("node_modules/.package-lock.json", JSON.stringify({ packages: installed }));
  write(`node_modules/node-${platform}-${arch}/bin/node`, "#!/bin/sh\necho the command");
  write("npm", '#!/bin/sh\necho "npm $1"\nexit 1');
  write("ldconfig", `#!/bin/sh\necho "${libraries}"`);
  write("apt-get", "#!/bin/sh\nexit 1");

  const versions = `Object.defineProperty(process, "versions", { value: { node: "${node}" } })`;
  const { stdout, stderr } = spawnSync(
    process.execPath,
    ["--import", `data:text/javascript,${encodeURIComponent(versions)}`, join(folder, "scripts/run.mjs")],
    { encoding: "utf8", env: { PATH: `${folder}:${process.env.PATH}` } },
  );
  expect(stdout + stderr).toContain(prints);
});
