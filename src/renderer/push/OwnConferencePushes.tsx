/*
 * Draws the settings for pushes about the user's own conferences: one checkbox for all groups and,
 * when the window has a group, a second one for that group. It holds no state; what it shows comes
 * from prefs. Both ways of editing end in change, which gets the new conferenceSelfPush to show at
 * once and the promise of a domain call that has already been started. change merges top-level
 * fields only, so an edit has to spread the rest of conferenceSelfPush back in, or the other
 * level's choice would vanish from the screen.
 */
import { Button } from "../kit/controls/Button.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import type { PushPrefs, usePushPrefs } from "./usePushPrefs.ts";

type Props = {
  prefs: PushPrefs;
  change: ReturnType<typeof usePushPrefs>["change"];
  activeGroup: string | null;
};

/** Whether the user hears of conferences that he has made or opened himself: everywhere, and in this group. */
export function OwnConferencePushes({ prefs: { conferenceSelfPush }, change, activeGroup }: Props) {
  const { app, groups } = conferenceSelfPush;
  // Undefined means the group has no choice of its own and follows app. A stored false is a
  // choice, which is why the code below tests for undefined and uses ?? instead of plain
  // truthiness.
  const ownChoice = activeGroup === null ? undefined : groups[activeGroup];

  function chooseForGroup(key: string, enabled: boolean | null) {
    // Null must remove the entry, not store it. With groups { a: true, b: false } and key b, null
    // leaves { a: true }, while true gives { a: true, b: true }.
    const { [key]: _, ...others } = groups;
    const chosen = enabled === null ? others : { ...others, [key]: enabled };
    change(
      { conferenceSelfPush: { ...conferenceSelfPush, groups: chosen } },
      callDomain("push.setConferenceSelfPush", { level: "group", key, enabled }),
    );
  }

  return (
    <fieldset className="push-part" aria-label="Пуши о своих видеоконференциях">
      <h4>Пуши о своих видеоконференциях</h4>
      <p className="note">
        Видеоконференция считается вашей, если вы её создали или открыли комнату. По умолчанию пуш о ней не
        приходит. Настройка видеоконференции сильнее настройки группы, а настройка группы сильнее общей.
      </p>
      <Checkbox
        checked={app}
        onChange={(enabled) =>
          change(
            { conferenceSelfPush: { ...conferenceSelfPush, app: enabled } },
            callDomain("push.setConferenceSelfPush", { level: "app", enabled }),
          )
        }
      >
        Во всех группах
      </Checkbox>
      {activeGroup !== null && (
        <div className="push-under">
          <div className="row">
            <Checkbox checked={ownChoice ?? app} onChange={(enabled) => chooseForGroup(activeGroup, enabled)}>
              В группе «{activeGroup}»
            </Checkbox>
            {ownChoice !== undefined && (
              <Button
                tone="ghost"
                small
                title="Убрать отдельную настройку группы — снова действует общая"
                onClick={() => chooseForGroup(activeGroup, null)}
              >
                Сбросить к общей
              </Button>
            )}
          </div>
          <p className="note">
            {ownChoice === undefined
              ? "Без отдельной настройки действует общая"
              : "Настройка группы перекрывает общую"}
          </p>
        </div>
      )}
    </fieldset>
  );
}
