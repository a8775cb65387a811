import { serveCalls } from "./BackgroundCalls.ts";
import { compact, inspect, lookForRows } from "./SQLite.ts";

export type DatabaseProcess = typeof functions;

const functions = { compact, inspect, lookForRows };

void serveCalls(functions);
