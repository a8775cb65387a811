import { dirname, join, relative, sep } from "node:path";
import { build, type Plugin } from "vite";

/** How a file names the program of another process, or of a thread. */
const PROGRAM = /new URL\(\s*"([^"]+)\.ts",\s*import\.meta\.url/g;

/**
 * Writes a program of the source tree into `folder`, at its own place there, and all programs that it starts. Each is
 * joined with what it imports, because an old disk takes longer to find some hundred files than to read one of that size.
 */
export async function joinPrograms(root: string, folder: string, first: string) {
  const programs = new Set([first]);
  // It grows meanwhile.
  for (const program of programs) {
    const place = dirname(join(root, program));
    const add = (file: string) => programs.add(relative(root, file));
    await build({
      configFile: false,
      publicDir: false,
      logLevel: "warn",
      plugins: [keepPlaces(place, add)],
      build: {
        ssr: join(root, program),
        outDir: join(folder, dirname(program)),
        emptyOutDir: false,
        target: "esnext",
        rolldownOptions: { output: { entryFileNames: "[name].mjs", chunkFileNames: "[name]-[hash].mjs" } },
      },
    });
  }
}

/** Lets files that are now part of one in `place` still find what they name by their own. */
const keepPlaces = (place: string, addProgram: (file: string) => void): Plugin => ({
  name: "keep-places",
  enforce: "pre",
  transform(code, id) {
    const folder = dirname(id);
    const joined = code.replace(PROGRAM, (_, name) => {
      addProgram(join(folder, `${name}.ts`));
      return `new URL("${name}.mjs", import.meta.url`;
    });
    if (/import\.meta\.[^;]*\.ts"/.test(joined)) throw new Error(`${id} names a program in another way`);
    const way = relative(place, folder).replaceAll(sep, "/");
    if (!way) return joined;
    return joined
      .replaceAll("import.meta.dirname", `(import.meta.dirname + "/${way}")`)
      .replaceAll("import.meta.url", `new URL("${way}/", import.meta.url)`);
  },
});
