/*
 * Receives speech requests as process messages and hands them to one synthesis and one dictation
 * object, which live as long as the process. Dictation requests go through a shared queue;
 * synthesis requests are passed on at once, so a stop does not wait here behind an earlier speak.
 * Failures of both kinds are sent back as error messages.
 */
import { createQueue } from "../../../src/domain/utils/createQueue.ts";
import { errorMessage } from "../../../src/domain/utils/errorMessage.ts";
import type { VoiceMessage, VoiceRequests } from "../../../src/domain/utils/voiceMessages.ts";
import { installShortPathDlopen } from "../../native/shortPathDlopen.ts";
import { Dictation } from "./Dictation.ts";
import { report } from "./report.ts";
import { Synthesis } from "./Synthesis.ts";

// The voice process: what it computes would hold up the windows, and a fault in its libraries would take them down.

type Request = VoiceMessage<VoiceRequests>;

// Comes before the two objects are created and any request is handled, so whatever they load later
// is loaded with this in place.
installShortPathDlopen();
const synthesis = new Synthesis();
const dictation = new Dictation();
/** What is dictated while the recogniser is being loaded must wait for it. */
const inDictation = createQueue();

process.on("message", (request: Request) => {
  handle(request).catch((error) => {
    const message = errorMessage(error);
    if (request.type.startsWith("stt:")) return report("stt:error", { message });
    return report("tts:error", { message, engineId: "engineId" in request ? request.engineId : undefined });
  });
});
// The application has ended.
process.on("disconnect", () => process.exit());
void report("worker:hello", {});

async function handle(request: Request) {
  switch (request.type) {
    case "tts:init":
      return synthesis.ttsInit(request);
    case "tts:speak":
      return synthesis.ttsSpeak(request);
    case "tts:stop":
      return synthesis.ttsStop();
    case "stt:init":
      return inDictation(async () => {
        await dictation.sttInit(request.modelDir);
        await report("stt:ready", {});
      });
    case "stt:feed":
      return inDictation(async () => {
        const partial = dictation.sttFeed(request.samples);
        if (partial) await report("stt:partial", partial);
      });
    case "stt:finish":
      // Calls sttFinish inside the queued task: called outside, it would run ahead of feeds that
      // are still waiting.
      return inDictation(() => report("stt:final", { text: dictation.sttFinish() }));
    case "stt:cancel":
      return inDictation(async () => {
        dictation.sttCancel();
        // A cancel is answered like a finish that heard nothing.
        await report("stt:final", { text: "" });
      });
  }
}
