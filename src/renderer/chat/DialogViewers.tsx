/*
 * Lets the owner of a setting see and change who may read one dialog by invitation. The rows of
 * viewers carry only user ids, so their labels are looked up among people added here and a first
 * batch of known users. A third read follows the settled search text and feeds the candidates
 * below the list. Adding and removing share one path: it runs inside the parent's `run`, puts its
 * own words before a failure, and reads the viewers again after a success.
 */
import { useCallback, useRef, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Candidates } from "../kit/controls/Candidates.tsx";
import { Field } from "../kit/controls/Field.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { LoadState } from "../kit/LoadState.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

type User = Answer<"chat.searchUsers">[number];

/** The server tells the names of viewers only through its search for users. */
const MANY_USERS = 50;

type Props = {
  dialogId: number;
  isBusy: boolean;
  /** Makes a change, and tells of its failure. */
  run: (change: () => Promise<void>) => Promise<void>;
};

/** The people who may read a dialog by invitation. */
export function DialogViewers({ dialogId, isBusy, run }: Props) {
  // Keeps the name of whoever was added from here, since the batch in `known` holds at most 50
  // users and may lack that person.
  const [added, setAdded] = useState<User[]>([]);
  const readViewers = useCallback(() => callDomain("chat.dialogViewers", { dialogId }), [dialogId]);
  const viewers = useLiveData(readViewers);
  const known = useLiveData(readUsers).data ?? [];

  const field = useRef<HTMLInputElement>(null);
  const [text, setText] = useState("");
  const query = useSettled(text.trim());
  // The answer carries the query it belongs to, so that a late one can be told from the one for
  // the present text. Under two characters the server is not asked, and the answer is an empty
  // list.
  const search = useCallback(async () => {
    const people = query.length < 2 ? [] : await callDomain("chat.searchUsers", { q: query, limit: 10 });
    return { query, people };
  }, [query]);
  const { data: found } = useLiveData(search);
  // An empty answer counts only for the text as it stands. When "an" finds nobody and the user
  // types "ann", this turns false until the answer for "ann" is there.
  const isNobodyFound = found?.people.length === 0 && found.query === text.trim();

  const submit = (failure: string, work: () => Promise<unknown>) =>
    run(async () => {
      try {
        await work();
      } catch (error) {
        throw new Error(`${failure}: ${errorMessage(error)}`, { cause: error });
      }
      await viewers.reload();
    });

  const add = (user: User) =>
    submit("Не удалось добавить", async () => {
      await callDomain("chat.addDialogViewer", { dialogId, userId: user.id });
      // Reached only when the server has accepted the viewer; after a failure the typed text stays
      // for another try.
      setAdded((old) => [...old, user]);
      setText("");
      field.current?.focus();
    });

  const remove = (userId: number) =>
    submit("Не удалось убрать", () => callDomain("chat.removeDialogViewer", { dialogId, userId }));

  return (
    <Field label="Зрители этого чата">
      <LoadState
        {...viewers}
        inline
        loading={<Loading rows={1} rowHeight={36} label="Загружаем…" />}
        empty={<p className="note">Пока никого. Найдите участника ниже и добавьте его.</p>}
      >
        {(rows) => (
          <ul className="dialog-viewers">
            {rows.map(({ id, user_id }) => {
              const label = viewerLabel(
                user_id,
                [...added, ...known].find((user) => user.id === user_id),
              );
              return (
                <li key={id}>
                  <span className="ellipsis">{label}</span>
                  <IconButton
                    icon="x"
                    size={14}
                    label={`Убрать ${label}`}
                    title="Убрать из зрителей"
                    disabled={isBusy}
                    onClick={() => remove(user_id)}
                  />
                </li>
              );
            })}
          </ul>
        )}
      </LoadState>
      <SearchField
        ref={field}
        placeholder="Найти участника по имени или email"
        value={text}
        onChange={setText}
      />
      {text.trim().length > 1 && found && (found.people.length > 0 || isNobodyFound) && (
        <Candidates
          people={found.people}
          isAdded={({ id }) => viewers.data?.some(({ user_id }) => user_id === id) ?? false}
          disabled={isBusy}
          onAdd={add}
        />
      )}
    </Field>
  );
}

const readUsers = () => callDomain("chat.searchUsers", { limit: MANY_USERS });

/**
 * The default `{}` covers a user who was not found. For id 7 the label is the name with the email
 * in brackets, the name alone, the email alone, or "Пользователь №7", by what is known.
 */
function viewerLabel(userId: number, { name, email }: Partial<User> = {}) {
  if (name) return email ? `${name} (${email})` : name;
  return email || `Пользователь №${userId}`;
}
