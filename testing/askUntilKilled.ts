import { dirname } from "node:path";
import { dispatch } from "../src/main-domain/dispatch.ts";
import { installHost } from "../src/main-domain/services.ts";
import { fakeEncryption } from "./fakeEncryption.ts";
import { fakeHost } from "./fakeHost.ts";

// Started by killedAnswer.test.ts with a dialog of the sales group and a question.

const [dialogId, text = ""] = process.argv.slice(2);
const folder = dirname(process.env.KORVAN_DATA_DIR ?? "");
installHost(fakeHost({ folder, encryption: fakeEncryption() }));
await dispatch("chat.send", { dialogId: Number(dialogId), text }, { pageId: 1, shownGroup: "sales" });
// With a paused answer there is nothing to do, and the process would end by itself.
setInterval(() => {}, 60_000);
