import { installShortPathDlopen } from "./shortPathDlopen.ts";

// A program of its own: loads the modules of recognition and pictures once, which makes the copies that they need, and
// tells its parent where each of them was found to load.

const copies: Record<string, string> = {};
installShortPathDlopen((fileName, path) => {
  copies[fileName] = path;
});
// The process that needs a broken one tells of it.
await Promise.allSettled([import("sharp"), import("onnxruntime-node")]);
process.send?.(copies, () => process.exit());
