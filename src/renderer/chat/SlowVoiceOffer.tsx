import { useEffect, useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { ttsPlayer } from "../voice/TtsPlayer.ts";

/** Offers, once ever, a lighter voice to those who had to wait long for the first sound. */
export function SlowVoiceOffer() {
  const [isShown, setIsShown] = useState(false);
  useEffect(() => {
    ttsPlayer.onSlowHint(async () => {
      const status = await callDomain("voice.status").catch(() => null);
      setIsShown(!status?.prefs.slowHintShown);
    });
    return () => ttsPlayer.onSlowHint(() => {});
  }, []);

  function close() {
    setIsShown(false);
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
