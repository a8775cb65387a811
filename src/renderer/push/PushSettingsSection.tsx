/*
 * Draws the notification settings from one usePushPrefs state, which is handed down to the parts
 * for own conferences and for speech. Control runs one way: a checkbox calls change with the
 * fields to show and a started domain call, and the hook then reads the settings again and passes
 * them back as prefs. The main switch hides all the other controls when it is off, but leaves
 * their stored values alone. The switches for own conferences depend on activeGroup, the rest
 * apply to no particular group.
 */
import { PUSH_ADDRESS } from "../../domain/utils/settings.ts";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { OwnConferencePushes } from "./OwnConferencePushes.tsx";
import { SpokenPushes } from "./SpokenPushes.tsx";
import { usePushPrefs } from "./usePushPrefs.ts";
import "./PushSettingsSection.css";

/**
 * The category goes to the domain call as it stands and also ends the name of a settings field:
 * "Chat" reads and writes pushCategoryChat. A new entry therefore needs a matching field in the
 * settings. Without as const the names would widen to string and the built key would no longer be
 * checked against PushPrefs.
 */
const PUSH_CATEGORY_OPTIONS = [
  { category: "Chat", label: "Новые ответы в чатах" },
  { category: "Documents", label: "Готовность документов" },
  { category: "Conferences", label: "Видеоконференции" },
  { category: "SharedAccess", label: "Общий доступ" },
] as const;

/** What the user is told of, and how. `activeGroup` is the group of the window. */
export function PushSettingsSection({ activeGroup }: { activeGroup: string | null }) {
  // Call the hook once here and pass change down. Its counter lets only the answer to the newest
  // change reach the screen, and a second instance in a child would have its own copy of prefs and
  // its own counter.
  const { prefs, error, change, reload } = usePushPrefs();
  // prefs is null until the first read succeeds. Until then an error gets a prefix and reload is
  // offered; later errors come with the controls still shown.
  return (
    <SettingsSection
      label="Уведомления"
      error={error && (prefs ? error : `Уведомления: ${error}`)}
      // A change that failed is not made by reading again.
      reload={prefs ? undefined : reload}
      loading={!prefs}
    >
      {prefs && (
        <>
          <div className="push-part">
            <Checkbox
              checked={prefs.pushNotificationsEnabled}
              onChange={(enabled) =>
                change({ pushNotificationsEnabled: enabled }, callDomain("push.setEnabled", { enabled }))
              }
            >
              Push-уведомления
            </Checkbox>
            {prefs.pushNotificationsEnabled && (
              <div className="push-under push-columns">
                {PUSH_CATEGORY_OPTIONS.map(({ category, label }) => (
                  <Checkbox
                    key={category}
                    checked={prefs[`pushCategory${category}`]}
                    onChange={(enabled) =>
                      change(
                        { [`pushCategory${category}`]: enabled },
                        callDomain("push.setCategory", { category, enabled }),
                      )
                    }
                  >
                    {label}
                  </Checkbox>
                ))}
              </div>
            )}
          </div>
          {prefs.pushNotificationsEnabled && (
            <>
              <OwnConferencePushes prefs={prefs} change={change} activeGroup={activeGroup} />
              <div className="push-part">
                <Checkbox
                  checked={prefs.pushSimpleSound}
                  onChange={(enabled) =>
                    change({ pushSimpleSound: enabled }, callDomain("push.setSimpleSound", { enabled }))
                  }
                >
                  Простой звук уведомления (системный)
                </Checkbox>
              </div>
              <SpokenPushes prefs={prefs} change={change} />
            </>
          )}
          <p className="note">
            Уведомления приходят с сервера {new URL(PUSH_ADDRESS).host}, пока приложение запущено. Изменения
            применяются сразу, без перезагрузки.
          </p>
        </>
      )}
    </SettingsSection>
  );
}
