import { DEFAULTS } from "./Preferences.ts";
import type { PreferencesRecord } from "./PreferencesRecord.ts";

export function groupPreferences(record: PreferencesRecord) {
  return {
    /** For a group that is forgotten or gets another user: the numbers of its rows mean others next time. */
    forgetChoicesIn: (group: string) =>
      record.change(({ autoPlayTtsByDialog, conferenceSelfPush }) => {
        const selfPush = { ...DEFAULTS.conferenceSelfPush, ...conferenceSelfPush };
        const withoutGroup = (choices: Record<string, boolean>) =>
          Object.fromEntries(Object.entries(choices ?? {}).filter(([key]) => key.split(/[:|]/)[0] !== group));
        return {
          autoPlayTtsByDialog: withoutGroup(autoPlayTtsByDialog),
          conferenceSelfPush: {
            ...selfPush,
            groups: withoutGroup(selfPush.groups),
            conferences: withoutGroup(selfPush.conferences),
          },
        };
      }),
  };
}
