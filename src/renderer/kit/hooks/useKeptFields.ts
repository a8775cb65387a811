import { useEffect, useEffectEvent, useState } from "react";
import { shownGroup } from "../../lib/desktopBridge.ts";
import { findGroupKeys, groupKey } from "../../lib/groupValues.ts";
import { readLocalValue, removeLocalValue, writeLocalValue } from "../../lib/localStore.ts";
import { useFields } from "./useFields.ts";
import { useLatest } from "./useLatest.ts";
import { useSettled } from "./useSettled.ts";

type Texts = Record<string, string>;
/** What was typed, and the mark of the text that it replaces. */
type Kept = Record<string, { typed: string; over: number }>;

/** About a line of a form: fewer letters are soon typed again. */
const MANY_LETTERS = 100;

/** Not with every letter: a text as long as a book takes a tenth of a second to write. */
const REST_MS = 1000;

/**
 * Like `useFields`, for what takes long to write: it outlives the tab, the window and a crash, until the form is saved
 * or given up. `form` names the form within its group; two that are open at once keep a text each.
 */
export function useKeptFields<Name extends string>(form: string, initial: Record<Name, string>) {
  const [draft, setDraft] = useState(() => openDraft(form, initial));
  const fields = useFields<Name>({ ...initial, ...draft.texts });
  const values = useSettled(fields.values, REST_MS);
  useEffect(() => draft.keep(values), [draft, values]);

  const latest = useLatest(fields.values);
  useEffect(() => {
    const keepLastWords = () => draft.keep(latest.current);
    // Who writes without a rest and leaves the field for "Отмена" is asked about these words, too.
    window.addEventListener("focusout", keepLastWords);
    window.addEventListener("pagehide", keepLastWords);
    return () => {
      window.removeEventListener("focusout", keepLastWords);
      window.removeEventListener("pagehide", keepLastWords);
      keepLastWords();
    };
  }, [draft, latest]);

  const openAnother = useEffectEvent((openForms: string[]) => {
    draft.leave();
    const own = openDraft(form, initial, openForms);
    setDraft(own);
    fields.setValues({ ...initial, ...own.texts });
  });
  // A lock goes with its page, so what nobody has locked was left behind.
  useEffect(() => {
    const { promise, resolve: release } = Promise.withResolvers<void>();
    void navigator.locks.request(draft.key, { ifAvailable: true }, async (lock) => {
      if (lock) return promise;
      const { held = [] } = await navigator.locks.query();
      openAnother(held.map(({ name = "" }) => name));
    });
    return release;
  }, [draft]);

  /** For newer texts that have come before anything was typed. */
  function renew(newer: Record<Name, string>) {
    draft.renew(newer);
    fields.setValues(newer);
  }
  return { ...fields, renew, draft };
}

export type FormDraft = ReturnType<typeof openDraft>;

/** With the text that such a form has left behind, unless that is one of the `openForms`. */
function openDraft(form: string, opened: Texts, openForms: string[] = []) {
  let initial = opened;
  const group = shownGroup() ?? "";
  const left = findGroupKeys("form-draft", group, form).filter((key) => !openForms.includes(key));
  const key = left[0] ?? groupKey("form-draft", group, `${crypto.randomUUID()}:${form}`);
  let stored = readLocalValue(key) || "{}";
  const { choices: chosen, ...typed } = JSON.parse(stored);
  const kept: Kept = typed;
  const found = Object.entries(kept).filter(([name, { typed }]) => typed !== initial[name]);
  let changes = Object.entries(kept);
  let choices: object = chosen ?? {};
  const hasChoices = () => Object.keys(choices).length > 0;
  let isForgotten = false;

  function store() {
    if (isForgotten) return;
    const isEmpty = changes.length === 0 && !hasChoices();
    const text = JSON.stringify(isEmpty ? {} : { ...Object.fromEntries(changes), choices });
    // Written again as its window closes, it would come back after its group was forgotten.
    if (text === stored) return;
    stored = text;
    if (isEmpty) removeLocalValue(key);
    else writeLocalValue(key, text);
  }

  return {
    key,
    texts: Object.fromEntries(found.map(([name, { typed }]) => [name, typed])),
    choices,
    isEmpty: found.length === 0 && !hasChoices(),
    /** Others have changed the text since. */
    isOutdated: found.some(([name, { over }]) => over !== markOf(initial[name])),

    keep(values: Texts) {
      changes = Object.entries(values)
        .filter(([name, typed]) => typed !== initial[name])
        .map(([name, typed]) => [name, { typed, over: kept[name]?.over ?? markOf(initial[name]) }]);
      store();
    },
    /** Whether more than a few words would go with it. */
    isLong: () => changes.some(([name, { typed }]) => countNewLetters(typed, initial[name]) > MANY_LETTERS),
    keepChoices(newChoices: object) {
      choices = newChoices;
      store();
    },
    renew(newer: Texts) {
      initial = newer;
    },
    /** For a text that belongs to another form. */
    leave() {
      isForgotten = true;
    },
    forget() {
      isForgotten = true;
      removeLocalValue(key);
    },
  };
}

/** Those of all words that the text has more often than the old one. */
function countNewLetters(text: string, old = "") {
  const known = new Map<string, number>();
  for (const word of old.split(/\s+/)) known.set(word, (known.get(word) ?? 0) + 1);
  let letters = 0;
  for (const word of text.split(/\s+/)) {
    const count = known.get(word) ?? 0;
    if (count > 0) known.set(word, count - 1);
    else letters += word.length;
  }
  return letters;
}

/** Tells one text from another. */
function markOf(text = "") {
  let mark = text.length;
  for (let index = 0; index < text.length; index++) mark = (Math.imul(mark, 31) + text.charCodeAt(index)) | 0;
  return mark;
}
