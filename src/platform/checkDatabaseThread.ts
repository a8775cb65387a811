/*
 * Runs findDamage on the worker's input and posts its result back once.
 */
import { parentPort, workerData } from "node:worker_threads";
import { findDamage } from "./SQLite.ts";

parentPort?.postMessage(findDamage(workerData));
