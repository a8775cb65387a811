import { comesLater } from "./comesLater.ts";

type UpdateState = { currentVersion?: string; currentBuild?: number | null; channel?: string };

export const UPDATE_COMMANDS = {
  "updates.getState": comesLater<unknown, UpdateState>(),
  "updates.setMode": comesLater(),
  "updates.checkNow": comesLater(),
  "updates.download": comesLater(),
  "updates.openInstaller": comesLater(),
  "updates.showInFolder": comesLater(),
  "updates.installCommand": comesLater(),
  "updates.installNow": comesLater(),
  "updates.dismiss": comesLater(),
  "updates.evaluate": comesLater(),
  "updates.recordCheck": comesLater(),
  "updates.isCheckDue": comesLater(),
  "updates.isStartupCheckDue": comesLater(),
  "settings.setUpdateHostOverride": comesLater(),
  "settings.getUpdateHostOverride": comesLater(),
};
