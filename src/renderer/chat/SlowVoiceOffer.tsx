import { useSyncExternalStore } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { createStore } from "../lib/createStore.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { ttsPlayer } from "../voice/TtsPlayer.ts";

/** Of the window, as its voice is: several dialogs can be open in it. */
const isOffered = createStore(false);
ttsPlayer.onSlowHint(async () => {
  const status = await callDomain("voice.status").catch(() => null);
  isOffered.change(() => !status?.prefs.slowHintShown);
});

/** Offers, once ever, a lighter voice to those who had to wait long for the first sound. */
export function SlowVoiceOffer() {
  const isShown = useSyncExternalStore(isOffered.subscribe, isOffered.get);

  function close() {
    isOffered.change(() => false);
    callDomain("voice.markSlowHint").catch(() => {});
  }

  function fetchIrina() {
    close();
    callDomain("voice.download", { engineId: "irina" }).catch(() => {});
    callDomain("voice.setVoice", { voiceId: "irina" }).catch(() => {});
  }

  return (
    isShown && (
      <Notice
        action={
          <>
            <Button small onClick={fetchIrina}>
              Скачать Ирину
            </Button>
            <Button small onClick={close}>
              Оставить
            </Button>
          </>
        }
      >
        Голос отвечает медленно. Переключиться на лёгкий голос Ирина (≈80 МБ)?
      </Notice>
    )
  );
}
