import { globSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";

type Rule = {
  folder: string;
  /** Places that may be imported with all they export. */
  allowed: string[];
  /** Places of which only the types may be imported. */
  typesOnly?: string[];
  /** What also runs in a window, where Node's own modules are missing. */
  isForWindows?: true;
  opensDatabases?: true;
};

/** Who may import whom; the first row that fits a file holds. Everyone may import from their own folder. */
const RULES: Rule[] = [
  { folder: "shell/desktop", allowed: [], opensDatabases: true },
  {
    folder: "shell",
    allowed: ["shell/desktop", "src/main-domain", "src/domain"],
    typesOnly: ["src/platform"],
  },
  { folder: "src/main-domain", allowed: ["src/domain", "src/platform"] },
  { folder: "src/domain/utils", allowed: [], isForWindows: true },
  { folder: "src/domain/db", allowed: ["src/domain/utils", "src/platform"] },
  { folder: "src/domain/repositories", allowed: ["src/domain/db", "src/domain/utils", "src/platform"] },
  {
    folder: "src/domain/services",
    allowed: ["src/domain/repositories", "src/domain/db", "src/domain/utils", "src/platform"],
  },
  { folder: "src/platform", allowed: [], opensDatabases: true },
  // A page for developers; the build leaves it out.
  {
    folder: "src/renderer/kitPage",
    allowed: ["src/renderer", "src/domain/utils", "testing"],
    isForWindows: true,
  },
  {
    folder: "src/renderer",
    allowed: ["src/domain/utils"],
    typesOnly: ["src", "shell/bridge", "shell/voice"],
    isForWindows: true,
  },
];

/** Imports of our own files and of Node's modules; packages are free. */
const IMPORT =
  /^(?:import|export)\s+(type\s)?(?:[^"';]*?from\s+)?"((?:\.|node:)[^"]+)"|import\("((?:\.|node:)[^"]+)"\)/gm;

/** One line for every import that a file's folder does not allow. */
export function forbiddenImports(file: string, source: string): string[] {
  const rule = RULES.find(({ folder }) => isWithin(file, folder));
  if (!rule) return [];
  return [...source.matchAll(IMPORT)].flatMap(([, type, from, dynamic]) => {
    const name = from ?? dynamic ?? "";
    const target = name.startsWith(".") ? join(dirname(file), name).replaceAll("\\", "/") : name;
    return isAllowed(rule, target, { typeOnly: Boolean(type) }) ? [] : [`${file}: must not import ${target}`];
  });
}

function isAllowed(rule: Rule, target: string, { typeOnly }: { typeOnly: boolean }) {
  if (target === "node:sqlite" && !rule.opensDatabases) return false;
  if (target.startsWith("node:")) return typeOnly || !rule.isForWindows;
  const places = [rule.folder, ...rule.allowed, ...(typeOnly ? (rule.typesOnly ?? []) : [])];
  return places.some((place) => isWithin(target, place));
}

function isWithin(file: string, folder: string) {
  return file.startsWith(`${folder}/`);
}

export function checkImports(root: string) {
  const files = globSync("{shell,src}/**/*.{ts,tsx}", { cwd: root });
  const sources = files.filter((file) => !file.endsWith(".test.ts"));
  return sources.flatMap((file) =>
    forbiddenImports(file.replaceAll("\\", "/"), readFileSync(join(root, file), "utf8")),
  );
}
