/*
 * Shows lists in their various conditions: a long list read in parts, a list with headings, the
 * load states, and a list read through the desktop bridge. LongList reads from a module-level
 * archive; its buttons replace that archive and then call reload, because React does not notice a
 * change to a module variable. Two of its buttons also measure speed, by waiting for animation
 * frames and inspecting the rendered rows.
 */
import { useState } from "react";
import { type ListPart, readPart } from "../../domain/utils/listPart.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { RefreshLine } from "../kit/RefreshLine.tsx";
import { RowCommands } from "../kit/rows/RowCommands.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
import { SelectAll } from "../kit/rows/SelectAll.tsx";
import { useListInParts } from "../kit/rows/useListInParts.ts";
import { useSelection } from "../kit/rows/useSelection.ts";
import { TabShown } from "../kit/TabShown.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { useServerRefresh } from "../kit/useServerRefresh.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { Sample } from "./Sample.tsx";
import "./ListSamples.css";

type Paper = { id: number; name: string; size: string; date: string };

/**
 * Used in rotation by makePapers, so names repeat while ids do not: among 200 papers, ids 200 and
 * 195 both get the first name. One name is much longer than the others, which puts the shortening
 * of text to the test.
 */
const NAMES = [
  "Договор поставки № 118 с ООО «Невский крепёж».pdf",
  "Прайс-лист, первый квартал 2027.xlsx",
  "Протокол встречи с «Балтстроем» 15 декабря.docx",
  "Спецификация к договору № 118: анкеры, болты и шпильки с отгрузкой со склада в Шушарах.pdf",
  "Накладная 4471, скан.pdf",
];

/** The newest, with the highest id, stands first. */
const makePapers = (count: number): Paper[] =>
  Array.from({ length: count }, (_, index) => ({
    id: count - index,
    name: NAMES[index % NAMES.length] ?? "",
    size: `${96 + (index % 900)} КБ`,
    date: `2026-12-${30 - (index % 30)} 14:52`,
  }));

/**
 * The one definition of a paper's identity, shared by the archive, the selection and the rows.
 * These have to agree, or a selected key would not lead back to its row.
 */
const keyOf = ({ id }: Paper) => id;

/** As if they lay in the main process. */
let archive = fileAway(makePapers(200));

/**
 * Computes the ids once per archive, so reading a part does not walk through up to 50,000 papers
 * again. Both arrays must keep the same order, since offsets are applied to the papers while
 * readPart is given the ids. Replacing the whole object keeps them in step.
 */
function fileAway(papers: Paper[]) {
  return { papers, ids: papers.map(keyOf) };
}

async function readPapers(part: ListPart) {
  await new Promise((resolve) => setTimeout(resolve, 10));
  // Taken once, after the wait, so the ids and the rows of one read come from the same archive
  // even if a button replaces it before the callback runs. Past the end, slice just returns fewer
  // rows: offset 190 with limit 50 gives 10 of 200.
  const { papers, ids } = archive;
  return readPart(part, ids, async () => papers.slice(part.offset, part.offset + part.limit));
}

/** Nobody answers here, so the line over the list says for a while that it waits. */
const askServer = () => callDomain("docs.list", {});

const PAPER_HEIGHT = { wide: 36, compact: 52 };

export function LongList() {
  // The reader and the server request below are both registered under the same "docs-updated"
  // name.
  const list = useListInParts(readPapers, "docs-updated");
  const server = useServerRefresh(askServer, "docs-updated");
  // Until the first part arrives there is no data, so the selection starts from an empty list. The
  // list also passes readKeys, which gives the selection a way to ask for keys beyond the loaded
  // rows.
  const selection = useSelection({ rows: list.data?.rows ?? [], keyOf, readKeys: list.readKeys });
  const [report, setReport] = useState("");

  async function showMany() {
    // The papers are built before the clock starts, so the reported time covers the reload and the
    // rendering, not the making of the data.
    archive = fileAway(makePapers(50_000));
    const start = performance.now();
    list.reload();
    // Looks once per frame for a row that announces the new total, so the result is no finer than
    // a frame. The number in the selector has to equal the count passed to makePapers above, or
    // the loop would not end.
    while (!document.querySelector(".papers [aria-setsize='50000']")) await nextFrame();
    setReport(`50 000 строк появились за ${Math.round(performance.now() - start)} мс`);
  }

  return (
    <Sample title="Длинный список">
      <div className="kit-row">
        <Button onClick={showMany}>50 000 строк</Button>
        <Button
          onClick={async () =>
            setReport(`Самый долгий кадр при прокрутке: ${Math.round(await longestFrame())} мс`)
          }
        >
          Прокрутить
        </Button>
        <Button
          onClick={() => {
            const { papers } = archive;
            // Makes one more paper than there are and keeps just the first, which has the highest
            // id: 200 papers yield a new one with id 201. The existing objects are reused, so
            // their keys stay the same and the new row pushes them down by one.
            archive = fileAway([...makePapers(papers.length + 1).slice(0, 1), ...papers]);
            list.reload();
          }}
        >
          Строка сверху
        </Button>
        <output>{report}</output>
      </div>
      <LoadState {...list}>
        {(rows) => (
          <Rows
            {...rows}
            className="kit-list papers"
            label="Бумаги"
            keyOf={keyOf}
            rowHeight={PAPER_HEIGHT}
            selection={{ ...selection, labelOf: ({ name }) => `Выбрать ${name}` }}
            opener={({ id }) => ({ onClick: () => setReport(`Открыта строка ${id}`) })}
            head={
              <>
                <SelectAll {...selection}>
                  <Button tone="ghost" small onClick={selection.clear}>
                    Снять всё
                  </Button>
                </SelectAll>
                <RefreshLine {...server} />
              </>
            }
            end={({ date, name }) => (
              <RowCommands note={date}>
                <IconButton icon="externalLink" label={`Открыть документ ${name}`} title="Открыть документ" />
                <IconButton icon="trash2" label="Удалить документ" />
              </RowCommands>
            )}
          >
            {({ id, name, size }) => (
              <>
                <span className="ellipsis" title={name}>
                  {name}
                </span>
                <span className="note tabular">
                  id {id} · {size}
                </span>
              </>
            )}
          </Rows>
        )}
      </LoadState>
    </Sample>
  );
}

/**
 * Passes the promise's resolve function directly to requestAnimationFrame, so the promise resolves
 * to the frame's timestamp in milliseconds.
 */
const nextFrame = () => new Promise<number>(requestAnimationFrame);

/** Scrolls gently at first and then by whole pages. */
async function longestFrame() {
  const list = document.querySelector(".papers .rows-scroller");
  let longest = 0;
  // The first timestamp is a baseline, so the time before the scrolling starts is not counted.
  let last = await nextFrame();
  for (let step = 0; step < 120; step++) {
    // Sixty steps of 120 pixels cover 7,200, then sixty of 3,000 ask for another 180,000; the
    // browser stops at the end of a shorter list. Without a scroller on the page the call is
    // skipped and idle frames are measured.
    list?.scrollBy(0, step < 60 ? 120 : 3000);
    const now = await nextFrame();
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

/**
 * SectionedList uses the names as row keys, so they must be unique across the sections, not just
 * within one. The last section counts down from 40 to 1.
 */
const MEETINGS = [
  { heading: "Идут сейчас", names: ["Разбор сделки с «Балтстроем»"] },
  { heading: "Предстоят", names: ["Сверка графика поставок со складом", "План недели", "Презентация"] },
  { heading: "Завершённые", names: Array.from({ length: 40 }, (_, index) => `Планёрка № ${40 - index}`) },
];

/**
 * Rows receives one flat list plus the length of each section, and the headings are placed by
 * those counts. Both come from MEETINGS, so the counts 1, 3 and 40 add up to the 44 rows; an order
 * that differed between the two would put rows under the wrong heading.
 */
export function SectionedList() {
  return (
    <Sample title="Список с заголовками">
      <Rows
        className="kit-list"
        label="Встречи"
        rows={MEETINGS.flatMap(({ names }) => names)}
        sections={MEETINGS.map(({ heading, names }) => ({ heading, count: names.length }))}
        keyOf={(name) => name}
        rowHeight={52}
        opener={() => ({})}
        end={() => (
          <>
            <RowCommands>
              <IconButton icon="trash2" label="Удалить" />
            </RowCommands>
            <Button small>Войти</Button>
          </>
        )}
      >
        {(name) => <b>{name}</b>}
      </Rows>
    </Sample>
  );
}

/**
 * Covers the combinations of data and error: neither, an error alone, an empty list, and data
 * together with an error. The props are constant, so a reload resolves after a second and the
 * sample keeps its state.
 */
export function LoadStates() {
  const reload = () => new Promise<void>((resolve) => setTimeout(resolve, 1000));
  const error = "Сервер не ответил вовремя — проверьте интернет и попробуйте ещё раз.";
  const empty = (
    <EmptyState icon="tag" action={<Button icon="plus">Создать тег</Button>}>
      Тегов пока нет. Они объединяют документы по темам.
    </EmptyState>
  );
  const show = (tags: string[]) => tags.map((tag) => <p key={tag}>{tag}</p>);
  return (
    <Sample title="Состояния списка">
      <div className="kit-columns">
        <LoadState error={null} reload={reload}>
          {show}
        </LoadState>
        <LoadState error={error} reload={reload}>
          {show}
        </LoadState>
        <LoadState data={[]} error={null} reload={reload} empty={empty}>
          {show}
        </LoadState>
      </div>
      <LoadState data={["Договоры", "Поставка"]} error={error} reload={reload}>
        {show}
      </LoadState>
      <LiveList />
    </Sample>
  );
}

/** What a tab reads, on view and in the background. */
function LiveList() {
  // The checkbox changes the value given to TabShown and does not unmount Groups, so the same
  // instance lives through both the shown and the background state.
  const [isShown, setIsShown] = useState(true);
  return (
    <section aria-label="Группы">
      <Checkbox checked={isShown} onChange={setIsShown}>
        Вкладка на виду
      </Checkbox>
      <TabShown value={isShown}>
        <Groups />
      </TabShown>
    </section>
  );
}

/**
 * Defined outside the component so that useLiveData gets the same function on each render.
 */
const readGroups = () => callDomain("listGroups");

function Groups() {
  const groups = useLiveData(readGroups, "groups-changed");
  return (
    <LoadState {...groups} loading={<Loading rows={1} />} empty={<p>Групп пока нет</p>}>
      {(list) => (
        <ul>
          {list.map(({ short_name }) => (
            <li key={short_name}>{short_name}</li>
          ))}
        </ul>
      )}
    </LoadState>
  );
}
