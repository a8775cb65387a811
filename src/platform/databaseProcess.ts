import { serveCalls } from "./BackgroundCalls.ts";
import { compact, inspect } from "./SQLite.ts";

export type DatabaseProcess = typeof functions;

const functions = { compact, inspect };

void serveCalls(functions);
