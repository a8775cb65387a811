/*
 * Draws the settings for reading notifications aloud: the switch, the parts of the sentence to say
 * and the voice. The choices come from prefs and go back through change, while the voices on offer
 * come from useVoiceStatus. The parts and the voice appear only while speech is switched on.
 */
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { RadioCards } from "../kit/controls/RadioCards.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { useVoiceStatus } from "../voice/useVoiceStatus.ts";
import type { PushPrefs, usePushPrefs } from "./usePushPrefs.ts";

type Props = { prefs: PushPrefs; change: ReturnType<typeof usePushPrefs>["change"] };

/**
 * Each part ends the name of a settings field, so "SayTitle" stands for pushVoiceSayTitle, one of
 * the three switches that buildPushAnnouncement reads.
 */
const PUSH_VOICE_PARTS = [
  { part: "SayTitle", label: "Наименование события" },
  { part: "SayType", label: "Тип события" },
  { part: "SayGroup", label: "Группа" },
] as const;

/** Whether notifications are said aloud, what of them, and by whom. */
export function SpokenPushes({ prefs, change }: Props) {
  // While status is still empty and no voice is known, neither the cards nor the note about
  // missing voices is drawn, so the note can't appear before the state is known.
  const { status, bundles } = useVoiceStatus();
  const installed = bundles.filter((bundle) => bundle.installed);
  // One flat list across the installed bundles, in their order: bundles with two voices and one
  // voice give three cards.
  const voices = installed.flatMap((bundle) => bundle.voices.map(({ id, label }) => ({ value: id, label })));

  // The card marked as chosen is the notification voice, else the general voice, else "sveta".
  // This fallback is for display only: nothing is stored until the user picks a card, and
  // announcePush passes no voice id until then.
  return (
    <fieldset className="push-part" aria-label="Голосовые оповещения">
      <h4>Голосовые оповещения</h4>
      <Checkbox
        checked={prefs.pushVoiceEnabled}
        onChange={(enabled) =>
          change({ pushVoiceEnabled: enabled }, callDomain("push.setVoiceEnabled", { enabled }))
        }
      >
        Озвучивать уведомления голосом
      </Checkbox>
      {prefs.pushVoiceEnabled && (
        <>
          <div className="push-under push-line">
            {PUSH_VOICE_PARTS.map(({ part, label }) => (
              <Checkbox
                key={part}
                checked={prefs[`pushVoice${part}`]}
                onChange={(enabled) =>
                  change(
                    { [`pushVoice${part}`]: enabled },
                    callDomain("push.setVoicePart", { part, enabled }),
                  )
                }
              >
                {label}
              </Checkbox>
            ))}
          </div>
          {voices.length > 0 ? (
            <>
              <RadioCards
                label="Голос уведомлений"
                options={voices}
                value={prefs.pushVoiceId ?? status?.prefs.voice ?? "sveta"}
                onChange={(voiceId) =>
                  change({ pushVoiceId: voiceId }, callDomain("push.setVoiceId", { voiceId }))
                }
              />
              <p className="note">Озвучка повторяет уведомления голосом, даже когда окно свёрнуто.</p>
            </>
          ) : (
            status && (
              <p className="note">
                Голоса не установлены — озвучка будет пропущена. Скачайте голосовой пакет в разделе «Голосовая
                озвучка».
              </p>
            )
          )}
        </>
      )}
    </fieldset>
  );
}
