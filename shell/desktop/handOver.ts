import { connect } from "node:net";
import { json } from "node:stream/consumers";
import type { HandOver } from "./singleInstance.ts";

// A program of its own: reports a second start to the running application and ends.
const { address, message } = (await json(process.stdin)) as HandOver;
connect(address).end(JSON.stringify(message));
