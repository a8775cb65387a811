/*
 * Renders three cards of sample controls: buttons, text fields and pickers. Buttons holds no state
 * and lays out fixed looks, while Fields and Choices keep their values in useState so that some of
 * their samples respond to typing and clicking. A look that normally needs a pointer or keyboard
 * is requested by wrapping the control in State with a name such as hover or focus-visible. The
 * option lists at module level feed both the rendered options and, where they are marked as const,
 * the types of the state that holds the choice.
 */
import { useState } from "react";
import { pluralRu } from "../../domain/utils/pluralRu.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Candidates } from "../kit/controls/Candidates.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { Checklist } from "../kit/controls/Checklist.tsx";
import { Chip } from "../kit/controls/Chip.tsx";
import { Field, Select, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { RadioCards } from "../kit/controls/RadioCards.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { Suggestions } from "../kit/controls/Suggestions.tsx";
import { Token } from "../kit/controls/Token.tsx";
import { DateField } from "../kit/DateField.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { PasswordField } from "../kit/PasswordField.tsx";
import { Tip } from "../kit/Tip.tsx";
import { Sample } from "./Sample.tsx";
import { State } from "./State.tsx";

/**
 * The as const keeps the literals, so ButtonStates can take its tone type from this array. A tone
 * added here gets its own set of samples and is accepted by the prop at once.
 */
const TONES = ["normal", "accent", "danger", "ghost", "ghost-danger"] as const;

/**
 * The captions and the buttons are siblings in one container, so order alone ties a button to its
 * caption. Seven captions come first, then seven buttons for each tone: five tones give 35
 * buttons. A caption added or removed here needs the same change in ButtonStates.
 */
export function Buttons() {
  return (
    <Sample title="Кнопки">
      <div className="kit-states">
        {["покой", "наведение", "нажатие", "фокус", "работа", "недоступна", "малая"].map((state) => (
          <span key={state} className="note">
            {state}
          </span>
        ))}
        {TONES.map((tone) => (
          <ButtonStates key={tone} tone={tone} />
        ))}
      </div>
      <div className="kit-row">
        <Button tone="accent" icon="plus">
          Подключить группу
        </Button>
        <Button icon="refreshCw" busy busyLabel="Синхронизируем…">
          Синхронизировать сейчас
        </Button>
        <IconButton icon="refreshCw" label="Обновить список" />
        <State name="hover">
          <IconButton icon="settings" label="Настройки" />
        </State>
        <State name="focus-visible">
          <IconButton icon="x" size={16} label="Закрыть" />
        </State>
        <IconButton icon="refreshCw" label="Обновляется" spinning />
        <IconButton icon="trash2" label="Удалить" disabled />
        <Tip text="Метки для документов: объединяют файлы по темам">
          <Button>С подсказкой</Button>
        </Tip>
        <Tip text="Сначала подключите группу и сделайте её активной" above onDisabled>
          <Button disabled>Недоступна, но объяснена</Button>
        </Tip>
      </div>
    </Sample>
  );
}

/**
 * Returns a fragment rather than a wrapper element, so that its seven items become direct children
 * of the container in Buttons. Their order has to follow the captions there: rest, hover, pressed,
 * focus, busy, disabled, small.
 */
function ButtonStates({ tone }: { tone: (typeof TONES)[number] }) {
  return (
    <>
      <Button tone={tone}>Сохранить</Button>
      <State name="hover">
        <Button tone={tone}>Сохранить</Button>
      </State>
      <State name="active">
        <Button tone={tone}>Сохранить</Button>
      </State>
      <State name="focus-visible">
        <Button tone={tone}>Сохранить</Button>
      </State>
      <Button tone={tone} busy>
        Сохранить
      </Button>
      <Button tone={tone} disabled>
        Сохранить
      </Button>
      <Button tone={tone} small>
        Сохранить
      </Button>
    </>
  );
}

/**
 * Two kinds of field stand side by side. Those given a defaultValue pass no handler, so this
 * component never learns what is typed into them; the date, the document search and the tag search
 * are driven by the state below.
 */
export function Fields() {
  const [text, setText] = useState("накладная");
  // The input is bound to text and the status note to this derived value, so the note follows what
  // useSettled returns and not the keystrokes themselves. An empty string falls back to the word
  // for "everything" in the note.
  const search = useSettled(text);
  // A tag's name is both its React key and what removal compares, so names must stay unique. The
  // Set in the suggestion handler ensures that: picking "Договоры" twice leaves three tags, the
  // two initial ones and one new.
  const [tags, setTags] = useState(["Тег: Северо-Запад", "Договор поставки № 118"]);
  // Doubles as the switch for the suggestions: an empty query yields an empty list, and onClose
  // clears the query to get there. The two suggestions are fixed and do not depend on what was
  // typed; a single space is enough to bring them up.
  const [query, setQuery] = useState("");
  // A local date and time down to the minute, with no time zone. DateField reads it and hands back
  // the replacement through onChange.
  const [start, setStart] = useState("2027-03-07T09:05");
  return (
    <Sample title="Поля">
      <div className="kit-fields">
        <Field label="Ссылка группы или имя" hint="Латиницей, без пробелов и знаков, 3-50 символов">
          <TextInput placeholder="https://korvan.example/g/dunmara" />
        </Field>
        <State name="hover">
          <Field label="Email (наведение)">
            <TextInput type="email" defaultValue="anna@example.org" />
          </Field>
        </State>
        <State name="focus-visible">
          <Field label="Ваше имя (фокус)">
            <TextInput defaultValue="Анна Иванова" />
          </Field>
        </State>
        <Field label="Email" error="Такой адрес уже есть в группе">
          <TextInput defaultValue="anna@example" />
        </Field>
        <Field label="Пароль">
          <PasswordField defaultValue="korvan-42" />
        </Field>
        <Field label="Роль в группе">
          <Select defaultValue="2">
            <option value="">— без роли —</option>
            <option value="2">Юрист</option>
          </Select>
        </Field>
        <Field label="Сервер (недоступно)">
          <TextInput disabled defaultValue="https://korvan.example" />
        </Field>
        <Field label="URL для входа (только чтение)">
          <TextInput readOnly defaultValue="https://korvan.example/login/9f27" />
        </Field>
        <DateField label="Начало" withTime value={start} onChange={setStart} />
        <Field label="Заметка">
          <TextArea rows={2} defaultValue="Перезвонить поставщику после двенадцати" />
        </Field>
      </div>
      <div className="kit-row">
        <SearchField placeholder="Поиск документов…" value={text} onChange={setText} />
        <span className="note" role="status">
          Ищем: {search || "всё"}
        </span>
      </div>
      <div className="kit-row">
        <Suggestions
          field={
            <TextInput
              aria-label="Поиск тегов"
              placeholder="Поиск тегов…"
              value={query}
              onChange={({ target }) => setQuery(target.value)}
            />
          }
          onClose={() => setQuery("")}
        >
          {(query ? ["Договоры", "Регламенты"] : []).map((name) => (
            <button key={name} type="button" onClick={() => setTags([...new Set([...tags, name])])}>
              {name}
            </button>
          ))}
        </Suggestions>
        {tags.map((name) => (
          <Token key={name} name={name} onRemove={() => setTags(tags.filter((tag) => tag !== name))} />
        ))}
      </div>
    </Sample>
  );
}

/**
 * Without as const the values widen to string, which matches the string state that holds the theme
 * in Choices. Picking a card changes that local state alone; the theme of the page is kept
 * separately in KitPage.
 */
const THEMES = [
  { value: "light", label: "Светлая", hint: "индиго на светлом фоне" },
  { value: "dark", label: "Тёмная", hint: "глубокий индиго-ночью" },
  { value: "none", label: "Недоступная", hint: "для примера", disabled: true },
];

/**
 * The ids matter to the sample: Choices reports id 1 as already added, so the two people show both
 * looks of a candidate row.
 */
const PEOPLE = [
  { id: 1, name: "Анна Иванова", email: "anna@example.org" },
  { id: 2, name: "Алина Громова", email: "a.gromova@example.org" },
];

/**
 * Kept as literals so that the state in Choices can be typed as "all", "mine" or "others" straight
 * from this list.
 */
const OWNERS = [
  { value: "all", label: "Все" },
  { value: "mine", label: "Мои" },
  { value: "others", label: "Чужие" },
] as const;

/**
 * The counts are sample figures and are not computed from one another: 1 and 3 do not add up to
 * the 11 of the first entry.
 */
const STAGES = [
  { value: "all", label: "Все", count: 11 },
  { value: "live", label: "Идут", count: 1 },
  { value: "soon", label: "Скоро", count: 3 },
] as const;

/**
 * Mixes live controls with frozen ones. A frozen control gets a constant value and an empty
 * handler, so a click on it changes nothing here; this is how the partly selected and disabled
 * checkboxes keep their look.
 */
export function Choices() {
  // The explicit type is needed because inference from "mine" alone would give string and lose the
  // tie to OWNERS. The next state follows the same pattern with STAGES.
  const [owner, setOwner] = useState<(typeof OWNERS)[number]["value"]>("mine");
  const [stage, setStage] = useState<(typeof STAGES)[number]["value"]>("all");
  const [theme, setTheme] = useState("light");
  // Holds the number itself, and a chip is selected when its own number equals it. The choices are
  // distinct, so at most one chip is selected, at first the one for 10. The caption passes
  // pluralRu the three Russian forms, although 1, 5, 10 and 30 need just the first and the last.
  const [minutes, setMinutes] = useState(10);
  const [isPinned, setIsPinned] = useState(true);
  return (
    <Sample title="Выбор">
      <RadioCards label="Оформление" options={THEMES} value={theme} onChange={setTheme} />
      <div className="kit-columns">
        <Checklist label="Родительские теги">
          <Checkbox checked hint="Подписанные договоры и приложения к ним" onChange={() => {}}>
            Договоры
          </Checkbox>
          <Checkbox checked={false} onChange={() => {}}>
            Отчёты
          </Checkbox>
          <Checkbox checked={false} hint="Графики, накладные, акты приёмки" onChange={() => {}}>
            Поставка
          </Checkbox>
        </Checklist>
        <Candidates tall people={PEOPLE} isAdded={({ id }) => id === 1} onAdd={() => {}} />
      </div>
      <div className="kit-row">
        {[1, 5, 10, 30].map((choice) => (
          <Chip key={choice} selected={choice === minutes} onClick={() => setMinutes(choice)}>
            {choice} {pluralRu(choice, "минута", "минуты", "минут")}
          </Chip>
        ))}
        <Chip disabled onClick={() => {}}>
          Выключено
        </Chip>
        <Checkbox checked={isPinned} onChange={setIsPinned}>
          На рабочем столе
        </Checkbox>
        <Checkbox checked={false} partial onChange={() => {}}>
          Выбрать все
        </Checkbox>
        <Checkbox checked={false} disabled onChange={() => {}}>
          В панели задач
        </Checkbox>
      </div>
      <div className="kit-row">
        <Segments label="Какие чаты показывать" options={OWNERS} value={owner} onChange={setOwner} />
        <Segments tabs label="Состояние" options={STAGES} value={stage} onChange={setStage} />
        <State name="focus-visible">
          <Segments
            label="Недоступное"
            options={[
              { value: "one", label: "Одна колонка" },
              { value: "two", label: "Две колонки", disabled: true },
            ]}
            value="one"
            onChange={() => {}}
          />
        </State>
      </div>
    </Sample>
  );
}
