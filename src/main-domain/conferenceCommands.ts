import type { ConferenceRow } from "../domain/repositories/ConferenceRepository.ts";
import { comesLater } from "./comesLater.ts";

export const CONFERENCE_COMMANDS = {
  "conf.list": comesLater<{ refresh?: boolean }, ConferenceRow[]>(),
  "conf.get": comesLater(),
  "conf.save": comesLater(),
  "conf.delete": comesLater(),
  "conf.join": comesLater(),
  "conf.end": comesLater(),
  "conf.pullQuiet": comesLater(),
  "conf.syncRecordings": comesLater(),
  "conf.bbbServers": comesLater(),
  "conf.regenLink": comesLater(),
  "conf.recordingPublish": comesLater(),
  "conf.recordingDelete": comesLater(),
  "conf.transcribeRecording": comesLater(),
  "conf.transcribeAll": comesLater(),
  "conf.refreshRecordings": comesLater(),
  "conf.documentWebUrl": comesLater(),
  "conf.memberAdd": comesLater(),
  "conf.memberRemove": comesLater(),
  "conf.import": comesLater(),
  "conf.linkInfo": comesLater(),
  "conf.linkJoin": comesLater(),
  "conf.linkClaim": comesLater(),
  "conf.front": comesLater(),
  "conf.frontJoin": comesLater(),
};
