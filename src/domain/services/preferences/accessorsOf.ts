import type { Preferences } from "./Preferences.ts";
import type { PreferencesRecord } from "./PreferencesRecord.ts";

/** Makes the operations of the tables: each has its key and the rule by which a value is read or stored. */
export function accessorsOf(record: PreferencesRecord) {
  return {
    get:
      <Key extends keyof Preferences, Value>(key: Key, read: (stored: Preferences[Key]) => Value) =>
      async () =>
        read((await record.load())[key]),
    set:
      <Key extends keyof Preferences, Given>(key: Key, toStored: (given: Given) => Preferences[Key]) =>
      async (given: Given) =>
        record.save({ [key]: toStored(given) }),
  };
}

export const isTrue = (value: unknown) => value === true;
export const isNotFalse = (value: unknown) => value !== false;

export function orNull<Value>(value: Value | null | undefined) {
  return value || null;
}

/** The value when it is one of the known ones, else an error with the refusal before the value. */
export function oneOf<Value extends string>(values: readonly Value[], refusal: string) {
  return (value: string) => {
    const known = values.find((candidate) => candidate === value);
    if (!known) throw new Error(refusal + value);
    return known;
  };
}
