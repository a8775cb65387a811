import { useRef } from "react";

type Edit<Fields> = { fields: Partial<Fields>; seen: object | null };

/**
 * For a form of a row that others may change meanwhile. `opened` is that row as the form shows it, null for a new one.
 * What is returned sends only what the user has changed, and stops at what he has not seen: the next time he knows of
 * it, and it is replaced.
 */
export function useRowEdit<Row extends object, Fields extends object>(
  opened: Row | null,
  fieldsOf: (row: Row) => Fields,
) {
  const heardOf = useRef<object>({});
  return async function save<Saved extends object | null>(
    fields: Fields,
    send: (edit: Edit<Fields>) => Promise<Saved>,
  ) {
    const changed = opened ? changedFields(fields, fieldsOf(opened)) : fields;
    const saved = await send({ fields: changed, seen: opened && { ...opened, ...heardOf.current } });
    if (!saved || !("unseen" in saved)) return saved;
    const { unseen } = saved as { unseen: object };
    heardOf.current = { ...heardOf.current, ...unseen };
    throw new Error(warningAbout(Object.keys(unseen)));
  };
}

/** What a form doesn't send stays as it is by now, which may be newer than the form, or say more than it can show. */
export function changedFields<Fields extends object>(fields: Fields, before: Fields) {
  const old = new Map(Object.entries(before));
  // A list that was changed and changed back is another, but says the same.
  const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
  const changed = Object.entries(fields).filter(([name, value]) => !isSame(value, old.get(name)));
  return Object.fromEntries(changed) as Partial<Fields>;
}

function warningAbout(names: string[]) {
  return names.every((name) => name === "description" || name === "content")
    ? "Пока вы писали, текст изменили. «Сохранить» ещё раз заменит его, «Отмена» оставит новый."
    : "Пока вы писали, эти данные изменили. «Сохранить» ещё раз заменит их, «Отмена» оставит новые.";
}
