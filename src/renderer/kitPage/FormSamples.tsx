/*
 * Shows form controls in two settings: inside a modal with a simulated save, and laid out on the
 * page beside frozen states. FormParts holds the live controls and their state and is rendered by
 * both LongForm and Forms, each copy with its own values. Those values stay inside FormParts, so
 * LongForm closes after its wait without reading them.
 */
import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { Candidates } from "../kit/controls/Candidates.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { Checklist } from "../kit/controls/Checklist.tsx";
import { Field, Setting, TextInput } from "../kit/controls/Field.tsx";
import { Fold } from "../kit/controls/Fold.tsx";
import { RadioCards } from "../kit/controls/RadioCards.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { Token } from "../kit/controls/Token.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { Sample } from "./Sample.tsx";
import { State } from "./State.tsx";

/**
 * Handler for samples that must keep their look: paired with a constant value, it lets a click
 * pass without changing any state here.
 */
const nothing = () => {};

/**
 * The third person has no name, which exercises the fallback to the email in the member tokens.
 * FormParts compares these objects by reference, so the list has to stay one shared constant and
 * not be rebuilt on render.
 */
const PEOPLE = [
  { id: 1, name: "Елена Лисицына", email: "e.lisitsyna@example.org" },
  { id: 2, name: "Алина Громова", email: "a.gromova@example.org" },
  { id: 3, name: null, email: "o.panin@example.org" },
];

/**
 * Used twice: by the live control in FormParts and by the frozen one in Forms. The latter passes
 * the literal "off", so that value has to remain in the list.
 */
const RECORDING = [
  { value: "possible", label: "Возможна" },
  { value: "always", label: "Всегда" },
  { value: "off", label: "Выключена" },
];

/**
 * The as const keeps the icon names as literals instead of widening them to string.
 */
const ACCESS = [
  { value: "link", label: "По ссылке", icon: "link2" },
  { value: "public", label: "Публичная", icon: "globe" },
  { value: "group", label: "Для группы", icon: "users" },
  { value: "invitation", label: "По приглашению", icon: "lock" },
] as const;

const VIEWERS = [
  { value: "link", label: "По ссылке", hint: "Только те, у кого есть ссылка, могут просматривать это" },
  { value: "group", label: "Все участники группы", hint: "Любой вошедший участник этой группы" },
];

const TAGS = ["Договоры", "Клиенты", "Отчёты", "Поставка", "Претензии"];

/** One thing is asked, the rest has a value, and what is rare is folded away. */
export function LongForm({ onClose }: { onClose: () => void }) {
  // The busy flag from useSubmit drives three things together: Cancel is disabled, the submit
  // button shows its busy label, and the note beside the actions appears. While idle that note is
  // the value false, which React renders as nothing.
  const { isBusy, submit } = useSubmit(async () => {
    // Takes the place of a save for two seconds. It has to come before onClose, or the form would
    // go away before its busy look could be seen.
    await new Promise((resolve) => setTimeout(resolve, 2000));
    onClose();
  });
  return (
    <ModalFrame
      title="Новая видеоконференция"
      width={560}
      grows
      onClose={onClose}
      onSubmit={submit}
      aside={isBusy && "Сохраняем…"}
      actions={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            Отмена
          </Button>
          <Button tone="accent" type="submit" busy={isBusy} busyLabel="Создаём…">
            Создать
          </Button>
        </>
      }
    >
      <Field label="Название *">
        <TextInput autoFocus placeholder="О чём видеоконференция" />
      </Field>
      <FormParts />
    </ModalFrame>
  );
}

/**
 * Each rendered copy has independent state, so a choice made in the modal does not show up in the
 * copy on the page. Unmounting the modal discards its choices.
 */
function FormParts() {
  const [recording, setRecording] = useState("possible");
  // Typed as string on purpose of the wider type: the initial value would be inferred the same
  // way, and the literal values of ACCESS all fit into it.
  const [access, setAccess] = useState<string>("group");
  const [viewers, setViewers] = useState("link");
  // The end index is exclusive, so this picks just the second person. The slice holds the same
  // object as PEOPLE, which the includes check relies on: the candidates start as ids 1 and 3.
  // Adding appends a person and so takes them out of the candidates; removing a token puts them
  // back in the order of PEOPLE.
  const [members, setMembers] = useState(PEOPLE.slice(1, 2));
  const [search, setSearch] = useState("");
  // Folding removes the tag list from the tree, but the chosen tags live in this component and are
  // still there when it is unfolded.
  const [isMore, setIsMore] = useState(false);
  // Order follows the ticking, not TAGS: ticking "Договоры" gives "Клиенты", "Договоры", and the
  // field label goes from 1 to 2. Unticking filters the name out.
  const [tags, setTags] = useState(["Клиенты"]);
  return (
    <>
      <Setting label="Запись" hint="Решение о записи принимают на самой видеоконференции">
        <Segments options={RECORDING} value={recording} onChange={setRecording} />
      </Setting>
      <Field label="Доступ">
        <Segments square options={ACCESS} value={access} onChange={setAccess} />
      </Field>
      <Field label="Кто увидит запись">
        <RadioCards stacked options={VIEWERS} value={viewers} onChange={setViewers} />
      </Field>
      <Field label="Участники">
        <div className="row">
          {members.map((person) => (
            <Token
              key={person.id}
              name={person.name ?? person.email}
              title="Убрать из списка"
              onRemove={() => setMembers(members.filter((member) => member !== person))}
            />
          ))}
        </div>
        <SearchField placeholder="Найти участника по имени или email" value={search} onChange={setSearch} />
        <Candidates
          people={PEOPLE.filter((person) => !members.includes(person))}
          onAdd={(person) => setMembers([...members, person])}
        />
      </Field>
      <Fold open={isMore} onToggle={setIsMore}>
        {isMore ? "Меньше" : "Ещё — теги"}
      </Fold>
      {isMore && (
        <Field label={`Теги (${tags.length})`}>
          <Checklist>
            {TAGS.map((tag) => (
              <Checkbox
                key={tag}
                checked={tags.includes(tag)}
                onChange={(isChosen) =>
                  setTags(isChosen ? [...tags, tag] : tags.filter((other) => other !== tag))
                }
              >
                {tag}
              </Checkbox>
            ))}
          </Checklist>
        </Field>
      )}
    </>
  );
}

/**
 * The left column is a working copy of FormParts. The right column is frozen: constant values with
 * the empty handler, some wrapped in State to request hover or focus. The one-element slices of
 * PEOPLE keep each candidate sample to a single row.
 */
export function Forms() {
  return (
    <Sample title="Формы">
      <div className="kit-columns">
        <div className="form">
          <FormParts />
        </div>
        <div className="form">
          <State name="hover">
            <Fold open={false} onToggle={nothing}>
              Ещё (наведение)
            </Fold>
          </State>
          <State name="focus-visible">
            <Fold open onToggle={nothing}>
              Меньше (фокус)
            </Fold>
          </State>
          <Setting label="Пуш о своём запуске" error="Настройка не сохранилась: нет соединения">
            <Segments options={RECORDING} value="off" onChange={nothing} />
          </Setting>
          <div className="row">
            <State name="hover">
              <Token name="Метка (наведение)" onRemove={nothing} />
            </State>
            <State name="focus-visible">
              <Token name="Метка (фокус)" onRemove={nothing} />
            </State>
          </div>
          <State name="focus-visible">
            <SearchField placeholder="Поиск (фокус)" value="" onChange={nothing} />
          </State>
          <State name="hover">
            <Candidates people={PEOPLE.slice(0, 1)} onAdd={nothing} />
          </State>
          <Candidates people={PEOPLE.slice(1, 2)} disabled onAdd={nothing} />
          <Checkbox checked={false} partial disabled onChange={nothing}>
            Часть строк, недоступно
          </Checkbox>
        </div>
      </div>
    </Sample>
  );
}
