// Plain JavaScript, because the cache saves even loading the translator of TypeScript, but only for what is loaded
// after this line. From the second start on nothing has to be compiled.
import { enableCompileCache } from "node:module";
import { homedir } from "node:os";
import { join } from "node:path";

const { LOCALAPPDATA, XDG_CACHE_HOME } = process.env;
enableCompileCache(join(LOCALAPPDATA || XDG_CACHE_HOME || join(homedir(), ".cache"), "korvan"));
await import("./main.ts");
