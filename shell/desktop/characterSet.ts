import { spawnSync } from "node:child_process";

/**
 * Programs read names of files and the words for their boxes by the session's character set, and a session without a
 * language has none with Russian letters. Elsewhere this would cost them the language of their own texts.
 */
export function characterSet() {
  const { stdout } = spawnSync("locale", ["charmap"], { encoding: "utf8" });
  return stdout?.trim() === "UTF-8" ? {} : { LC_ALL: "C.UTF-8" };
}
