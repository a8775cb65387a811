import { serveCalls } from "./BackgroundCalls.ts";
import { compact, inspect, lookForRows, lookForText } from "./SQLite.ts";

export type DatabaseProcess = typeof functions;

const functions = { compact, inspect, lookForRows, lookForText };

void serveCalls(functions);
