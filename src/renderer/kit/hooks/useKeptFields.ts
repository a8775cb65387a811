import { useEffect, useState } from "react";
import { shownGroup } from "../../lib/desktopBridge.ts";
import { readLocalValue, removeLocalValue, writeLocalValue } from "../../lib/localStore.ts";
import { useFields } from "./useFields.ts";

type Texts = Record<string, string>;

/**
 * Like `useFields`, for what takes long to write: it outlives the tab, the window and a crash, until the form is saved
 * or given up. `form` names the form within its group.
 */
export function useKeptFields<Name extends string>(form: string, initial: Record<Name, string>) {
  const [begin] = useState(() => {
    const key = `form-draft:${shownGroup()}:${form}`;
    return { key, initial, kept: changesOf(readKept(key), initial) };
  });
  const fields = useFields<Name>({ ...initial, ...begin.kept });
  const { values } = fields;

  useEffect(() => {
    const changes = changesOf(values, begin.initial);
    if (Object.keys(changes).length > 0) writeLocalValue(begin.key, JSON.stringify(changes));
    else removeLocalValue(begin.key);
  }, [values, begin]);

  return {
    ...fields,
    isKept: Object.keys(begin.kept).length > 0,
    forget: () => removeLocalValue(begin.key),
  };
}

const readKept = (key: string): Texts => JSON.parse(readLocalValue(key) || "{}");

const changesOf = (values: Texts, initial: Texts) =>
  Object.fromEntries(Object.entries(values).filter(([name, value]) => value !== initial[name]));
