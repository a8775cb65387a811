/*
 * Draws three samples with made-up contents: page layouts, a set of paper sheets, and fields for a
 * question. Each sample keeps its state in its own React hooks, so a change in one does not reach
 * the others and is gone after a remount. The parts that respond, such as the side pane, the
 * sheets and the first question field, take their values from that state and hand changes back
 * through callbacks. The rest get fixed values, or a callback that does nothing.
 */
import { useRef, useState } from "react";
import { Block } from "../kit/Block.tsx";
import { CommandColumn } from "../kit/CommandColumn.tsx";
import { Composer, ComposerLine, ComposerMore } from "../kit/Composer.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { Select, Setting } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { Token } from "../kit/controls/Token.tsx";
import { AddSheets, PageSheets } from "../kit/PageSheets.tsx";
import { SplitPane } from "../kit/SplitPane.tsx";
import { Dictation } from "../voice/Dictation.tsx";
import { ReadAloud } from "../voice/ReadAloud.tsx";
import { Sample } from "./Sample.tsx";

/**
 * Given to controls whose action has no effect here. Where the value beside it is a constant, as
 * with the ticked checkbox in `Composers`, the control gets the same value on each render.
 */
const nothing = () => {};

export function Pages() {
  // While this is false, `side` receives `false` instead of an element. The button that flips it
  // sits in the main pane, so it stays within reach when the list is hidden.
  const [isSideShown, setIsSideShown] = useState(true);
  return (
    <Sample title="Страницы">
      <div className="kit-frame" style={{ display: "flex", height: 300 }}>
        <CommandColumn
          commands={
            <>
              <Button tone="accent" icon="externalLink">
                Открыть
              </Button>
              <Button tone="ghost" icon="download">
                Скачать
              </Button>
              <Button tone="ghost" icon="refreshCw" busy busyLabel="Переобработка…">
                Полная переобработка
              </Button>
              <hr />
              <Button tone="ghost-danger" icon="trash2">
                Удалить документ
              </Button>
              <DoneLine>Скачано в Загрузки: Договор поставки № 118.pdf</DoneLine>
            </>
          }
        >
          <Block title="Описание" quiet>
            <p>Поставка крепёжных изделий по спецификациям, отсрочка 14 дней.</p>
          </Block>
          <Block
            title="Обработка ИИ"
            beside={<Badge tone="success">✓ Готов</Badge>}
            commands={
              <Button tone="ghost" small>
                Подробно
              </Button>
            }
          >
            <p>Фрагментов: 36</p>
          </Block>
        </CommandColumn>
      </div>
      <div className="kit-frame" style={{ height: 170 }}>
        <SplitPane
          side={isSideShown && <p className="kit-pane">Диалоги</p>}
          widthKey="kit-side-width"
          dividerLabel="Изменить ширину списка диалогов"
          dividerTitle="Потяните, чтобы изменить ширину списка. Двойной клик — сброс"
        >
          <div className="kit-pane">
            <Button onClick={() => setIsSideShown(!isSideShown)}>
              {isSideShown ? "Скрыть список" : "Показать список"}
            </Button>
          </div>
        </SplitPane>
      </div>
    </Sample>
  );
}

/**
 * The encoding is needed because the colours contain `#`: left raw in a data URL, the first one
 * would start the fragment and cut the drawing off there.
 */
const PAPER = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="210" height="297"><path fill="#fcfcfd" d="M0 0h210v297H0z"/><path stroke="#a9a7bb" stroke-width="4" d="M55 30h100M25 60h160M25 74h150M25 88h158M25 102h90"/></svg>`,
)}`;

/**
 * Order, turns and removals all live in one array. `PageSheets` reports positions rather than
 * keys, so the handlers must work on the same `sheets` that was rendered. Each builds a new array,
 * since React takes an array changed in place for the old state and skips the render.
 */
export function Sheets() {
  // Four cases: a picture as it is, a picture already turned, no picture and no reason, and no
  // picture with a `failure` text. The keys belong to the sheets, not to their positions, so they
  // stay unique after a move.
  const [sheets, setSheets] = useState([
    { key: "a", picture: PAPER, name: "Договор_118_подписан.pdf", rotation: 0 },
    { key: "b", picture: PAPER, name: "scan0007.pdf", rotation: 90 },
    { key: "c", picture: null, name: "IMG_20261230_1412.jpg", rotation: 0 },
    {
      key: "d",
      picture: null,
      failure: "файл слишком большой для просмотра (более 100 МБ)",
      name: "Накладная 4471.pdf",
      rotation: 0,
    },
  ]);
  // A turn adds 90 and wraps at 360, so the second sheet goes from 90 to 180, 270 and then 0. Just
  // the turned sheet gets a new object; the others keep theirs.
  return (
    <Sample title="Листы">
      <PageSheets
        sheets={sheets}
        onMove={(from, to) => {
          // The sheet is lifted out first, so `to` counts in the list without it: moving 0 to 2
          // makes a, b, c, d into b, c, d and then b, c, a, d.
          const moved = sheets.toSpliced(from, 1);
          // The sheet comes from the old `sheets`, as `moved` no longer has it. For a `from` past
          // the end `slice` is empty and nothing is inserted, where `sheets[from]` would add
          // `undefined`.
          setSheets(moved.toSpliced(to, 0, ...sheets.slice(from, from + 1)));
        }}
        onTurn={(turned) =>
          setSheets(
            sheets.map((sheet, index) =>
              index === turned ? { ...sheet, rotation: (sheet.rotation + 90) % 360 } : sheet,
            ),
          )
        }
        onRemove={(index) => setSheets(sheets.toSpliced(index, 1))}
        onOpen={nothing}
      >
        <AddSheets onClick={nothing}>Добавить фото или PDF</AddSheets>
      </PageSheets>
    </Sample>
  );
}

/**
 * `as const` keeps the values as the literals that the type of `mode` names; without it they would
 * widen to `string`.
 */
const MODES = [
  { value: "auto", label: "Авто" },
  { value: "manual", label: "Вручную" },
] as const;

const ANSWER = "Приёмка по договору № 118 занимает три дня, по договору № 121 — пять.";

/**
 * Typing and dictation both write to `text`, and the paragraph below the first field shows and
 * reads out that same string, or `ANSWER` while it is empty. Sending merely empties `text`, which
 * brings `ANSWER` back. The second composer has a constant text and ignores edits.
 */
export function Composers() {
  const [text, setText] = useState("");
  // Starting from "manual" renders the lines in `ComposerMore` at once; "auto" takes them out of
  // the tree rather than hiding them.
  const [mode, setMode] = useState<"auto" | "manual">("manual");
  // `Composer` and `Dictation` share this ref, so both mean the same textarea. It is still null
  // during the first render.
  const field = useRef<HTMLTextAreaElement>(null);
  return (
    <Sample title="Вопрос">
      <Composer
        fieldRef={field}
        text={text}
        onText={setText}
        placeholder="Вопрос…"
        onSend={() => setText("")}
        tools={<Dictation field={field} text={text} onText={setText} />}
        above={
          <>
            <ComposerLine>
              <span>Режим ответа</span>
              <Segments label="Режим ответа" options={MODES} value={mode} onChange={setMode} />
              <Button tone="ghost" small icon="fileText">
                Документы для анализа
              </Button>
            </ComposerLine>
            {mode === "manual" && (
              <ComposerMore>
                <ComposerLine>
                  <Token name="Договор поставки № 118" onRemove={nothing} />
                </ComposerLine>
                <ComposerLine apart>
                  <Checkbox checked onChange={nothing}>
                    Ваши данные
                  </Checkbox>
                  <Setting label="Режим">
                    <Select>
                      <option>Гибрид</option>
                    </Select>
                  </Setting>
                </ComposerLine>
              </ComposerMore>
            )}
          </>
        }
      />
      <p>
        {text || ANSWER} <ReadAloud text={text || ANSWER} />
      </p>
      <Composer
        text="Сравни приёмку в двух договорах"
        onText={nothing}
        placeholder="Спросите о документах"
        onSend={nothing}
        rows={1}
        maxHeight={162}
        below={
          <ComposerLine>
            <span>Режим ответа</span>
            <Segments label="Режим ответа" options={MODES} value="auto" onChange={nothing} />
          </ComposerLine>
        }
      />
    </Sample>
  );
}
