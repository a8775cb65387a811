import { parentPort, workerData } from "node:worker_threads";
import { compact, findDamage } from "./SQLite.ts";

const { task, path }: { task: "findDamage" | "compact"; path: string } = workerData;
parentPort?.postMessage({ findDamage, compact }[task](path));
