import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { findFolder } from "./desktop/folders.ts";

// From the second start on nothing has to be compiled. That counts only for what is loaded after this line, so the
// application has its own file.
enableCompileCache(join(findFolder("userData", "Korvan"), "compile-cache"));
await import("./main.ts");
