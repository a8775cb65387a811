/*
 * Hands compact and inspect to serveCalls, which answers the calls.
 */
import { serveCalls } from "./BackgroundCalls.ts";
import { compact, inspect } from "./SQLite.ts";

export type DatabaseThread = typeof functions;

const functions = { compact, inspect };

serveCalls(functions);
