import { useEffect, useState } from "react";
import { shownGroup } from "../../lib/desktopBridge.ts";
import { readLocalValue, removeLocalValue, writeLocalValue } from "../../lib/localStore.ts";
import { useFields } from "./useFields.ts";

type Texts = Record<string, string>;
/** What was typed, and what stood there before. */
type Kept = Record<string, { typed: string; over: string }>;

export type KeptForm = {
  /** Whether what was typed earlier stands in the form again; outdated when the text has been changed since. */
  kept: "nothing" | "newest" | "outdated";
  forget: () => void;
};

/**
 * Like `useFields`, for what takes long to write: it outlives the tab, the window and a crash, until the form is saved
 * or given up. `form` names the form within its group.
 */
export function useKeptFields<Name extends string>(form: string, initial: Record<Name, string>) {
  const [begin] = useState(() => {
    const key = `form-draft:${shownGroup()}:${form}`;
    return { key, initial: initial as Texts, texts: readKept(key, initial) };
  });
  const typed = Object.entries(begin.texts).map(([name, text]) => [name, text.typed]);
  const fields = useFields<Name>({ ...initial, ...Object.fromEntries(typed) });
  const { values } = fields;

  useEffect(() => {
    const { key, initial, texts } = begin;
    const changes = Object.entries<string>(values)
      .filter(([name, typed]) => typed !== initial[name])
      .map(([name, typed]) => [name, { typed, over: texts[name]?.over ?? initial[name] }]);
    if (changes.length > 0) writeLocalValue(key, JSON.stringify(Object.fromEntries(changes)));
    else removeLocalValue(key);
  }, [values, begin]);

  return { ...fields, draft: { kept: stateOf(begin), forget: () => removeLocalValue(begin.key) } };
}

function readKept(key: string, initial: Texts): Kept {
  const kept: Kept = JSON.parse(readLocalValue(key) || "{}");
  return Object.fromEntries(Object.entries(kept).filter(([name, { typed }]) => typed !== initial[name]));
}

function stateOf({ texts, initial }: { texts: Kept; initial: Texts }): KeptForm["kept"] {
  const kept = Object.entries(texts);
  if (kept.length === 0) return "nothing";
  return kept.every(([name, { over }]) => over === initial[name]) ? "newest" : "outdated";
}
