/*
 * Keeps the switch for reading a dialog's answers aloud, and speaks those handed to `read`. The
 * stored setting is fetched for each dialog; a toggle changes the screen first and stores the
 * choice after that. Speech ends when it is switched off, or when the screen closes while one of
 * its own messages is being read.
 */
import { useCallback, useEffect, useState } from "react";
import { useIsHere } from "../kit/hooks/useIsHere.ts";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { HEARS_SPEECH } from "../voice/hearsSpeech.ts";
import { isDictating } from "../voice/Recording.ts";
import { ttsPlayer } from "../voice/TtsPlayer.ts";
import { cleanAnswer } from "./cleanAnswer.ts";
import type { ShownMessage } from "./dialogState.ts";

/** Whether the answers of a dialog are read aloud as they come. Speech is an extra: its failures hold up nothing. */
export function useAutoRead(dialogId: number, messages: readonly ShownMessage[] = []) {
  const [isOn, setIsOn] = useState(false);
  const isWanted = useLatest(isOn);
  const isHere = useIsHere();
  const [lacksVoices, setLacksVoices] = useState(false);

  useEffect(() => {
    if (!HEARS_SPEECH) return;
    callDomain("voice.getAutoPlayDialog", { dialogId })
      .then(({ enabled }) => setIsOn(enabled))
      .catch(() => {});
    prepareVoice().catch(() => {});
  }, [dialogId]);

  const latest = useLatest(messages);
  // The messages are taken from `latest` at the time of closing; those of the first render would
  // lack whatever came later.
  useEffect(
    () => () => {
      // Another tab may be reading, too.
      const isRead = ({ id, content }: ShownMessage) => ttsPlayer.speech.id === (id ?? cleanAnswer(content));
      if (latest.current.some(isRead)) ttsPlayer.stop();
    },
    [latest],
  );

  async function toggle() {
    // Only switching on needs voices. Without them the switch stays off and nothing is stored.
    if (!isOn && (await isWithoutVoices())) return setLacksVoices(true);
    setIsOn(!isOn);
    if (isOn) ttsPlayer.stop();
    callDomain("voice.setAutoPlayDialog", { dialogId, enabled: !isOn }).catch(() => {});
  }

  return {
    isOn,
    toggle,
    /** False when nobody hears the answer. */
    async read({ id, content }: ShownMessage) {
      // A check that fails counts as no meeting, so it does not keep the answer silent.
      if (!isOn || (await callDomain("voice.isInMeeting").catch(() => false))) return false;
      // The switch may have been turned off during the wait, so `isWanted` is asked here and not
      // `isOn`.
      return isWanted.current && isHere() && !isDictating() && ttsPlayer.speak(cleanAnswer(content), { id });
    },
    lacksVoices,
    onVoicesClosed: useCallback(() => setLacksVoices(false), []),
  };
}

/** The first answer should not have to wait for it. */
async function prepareVoice() {
  const { active } = await callDomain("voice.status");
  if (active) await callDomain("voice.ttsPreload", {});
}

/**
 * One installed bundle is enough. A status that cannot be read counts as having voices, so it does
 * not block the switch.
 */
async function isWithoutVoices() {
  try {
    const { bundles } = await callDomain("voice.status");
    return !bundles.kokoro.installed && !bundles.irina.installed;
  } catch {
    return false;
  }
}
