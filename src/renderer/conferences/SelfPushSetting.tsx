/*
 * Works out which choice about the start notice holds for a conference and shows it as segments
 * with a hint. The hook reads the stored preferences and lays the form's unsaved choice over them;
 * the component only displays the result and reports clicks through `onChoose`. Nothing is written
 * until the caller runs `save`.
 */
import { Setting } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { ConferenceSelfPushOptions } from "./conferenceChoices.ts";

export type SelfPushChoice = (typeof ConferenceSelfPushOptions)[number]["value"];

/**
 * Both ways of the mapping must agree: `saved` below turns true and false back into "on" and
 * "off", and a missing entry into "inherit".
 */
const STORED: Record<SelfPushChoice, boolean | null> = { inherit: null, on: true, off: false };

const readPreferences = () => callDomain("push.getPrefs");

/**
 * Whether the user hears of the start of a conference that he starts himself. The choice is stored on this computer;
 * `chosen` is null until another is made in the form.
 */
export function useSelfPush(
  conferenceId: number | null,
  group: string | null,
  chosen: SelfPushChoice | null,
) {
  const preferences = useLiveData(readPreferences).data?.conferenceSelfPush;
  // Stays undefined for a new conference, for one without an entry and while the preferences load;
  // all three read as "inherit".
  const stored = conferenceId === null ? undefined : preferences?.conferences[conferenceId];
  const saved: SelfPushChoice = stored === undefined ? "inherit" : stored ? "on" : "off";
  const choice = chosen ?? saved;
  // The group goes before the application: a group's false beats an application's true, because
  // `??` skips only null and undefined.
  const ofGroup = group === null ? undefined : preferences?.groups[group];

  return {
    choice,
    /** What holds where nothing is chosen. */
    isOnByDefault: ofGroup ?? preferences?.app ?? false,
    // Takes the id as an argument, since `conferenceId` is null as long as the conference has not
    // been created.
    async save(id: number) {
      // A new conference left at "inherit" causes no call.
      if (choice === saved) return;
      await callDomain("push.setConferenceSelfPush", {
        level: "conference",
        key: id,
        enabled: STORED[choice],
      });
    },
  };
}

type Props = Omit<ReturnType<typeof useSelfPush>, "save"> & { onChoose: (choice: SelfPushChoice) => void };

export function SelfPushSetting({ choice, isOnByDefault, onChoose }: Props) {
  const hints: Record<SelfPushChoice, string> = {
    inherit: `По настройкам выше — сейчас пуш ${isOnByDefault ? "приходит" : "скрыт"}`,
    on: "Пуш приходит",
    off: "Пуш скрыт",
  };
  return (
    <Setting label="Пуш о своём запуске" hint={hints[choice]}>
      <Segments options={ConferenceSelfPushOptions} value={choice} onChange={onChoose} />
    </Setting>
  );
}
