import { serveCalls } from "./BackgroundCalls.ts";
import { compact, findDamage } from "./SQLite.ts";

export type DatabaseThread = typeof functions;

const functions = { compact, findDamage };

serveCalls(functions);
