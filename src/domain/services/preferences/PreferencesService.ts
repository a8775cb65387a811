import { groupPreferences } from "./groupPreferences.ts";
import { PreferencesRecord } from "./PreferencesRecord.ts";
import { pushPreferences } from "./pushPreferences.ts";
import { startPreferences } from "./startPreferences.ts";
import { updatePreferences } from "./updatePreferences.ts";
import { voicePreferences } from "./voicePreferences.ts";

export type PreferencesService = ReturnType<typeof createPreferencesService>;

/**
 * The settings of the application: the record, and for each subject the table of what can be read and changed.
 * Values come from screens and from files of other versions, so the tables take what they get and store a sound
 * value.
 */
export function createPreferencesService(needs: ConstructorParameters<typeof PreferencesRecord>[0]) {
  const record = new PreferencesRecord(needs);
  return Object.assign(record, {
    ...startPreferences(record),
    ...updatePreferences(record),
    ...voicePreferences(record),
    ...pushPreferences(record),
    ...groupPreferences(record),
  });
}
