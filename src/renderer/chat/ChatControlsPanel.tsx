/*
 * Renders the controls that decide how a question is answered: mode, documents, search settings
 * and tags. It holds no options itself: a control reports the fields it changes, these are merged
 * into the current options, and the parent gets the whole object and shows it with its next
 * render. The panel's own state is just whether the document picker is open. The search settings
 * and the tag filter appear in manual mode with own data switched on, and go away while an answer
 * streams.
 */
import { type ReactNode, type RefObject, useState } from "react";
import type { AnalyzedDocument } from "../../domain/utils/chat.ts";
import { ComposerLine, ComposerMore } from "../kit/Composer.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { Select, Setting } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { Token } from "../kit/controls/Token.tsx";
import { type ChatOptions, GraphModeOptions } from "./chatOptions.ts";
import { DocumentPicker } from "./DocumentPicker.tsx";
import { insertIntoField } from "./insertAtCaret.ts";
import { TagFilter } from "./TagFilter.tsx";

type Props = {
  options: ChatOptions;
  /**
   * Gets the complete options, with the unchanged fields copied, so the parent can store them as
   * they come.
   */
  onChange: (options: ChatOptions) => void;
  /** Of the question. */
  field: RefObject<HTMLTextAreaElement | null>;
  /** The question so far. */
  text: string;
  onText: (text: string) => void;
  /** There is nothing to choose while an answer comes, but what was chosen stays. */
  isStreaming?: boolean;
  /**
   * Appears only when the second block does: in manual mode or with documents chosen.
   */
  tagWarn?: string | null;
  /** At the end of the first line. */
  children?: ReactNode;
};

const STRATEGIES = [
  { value: "auto", label: "Авто" },
  { value: "manual", label: "Вручную" },
] as const;

/**
 * Runs from 0 to 10, as the index becomes the number. For the stages 0 is a choice of its own and
 * reads "Off"; CHAPTERS drops it and runs from 1 to 10.
 */
const STAGES = Array.from({ length: 11 }, (_, stages) => stages);
const CHAPTERS = STAGES.slice(1);

/** How a question is to be answered. Stands above or below the question in a `Composer`. */
export function ChatControlsPanel({
  options,
  onChange,
  field,
  text,
  onText,
  isStreaming = false,
  tagWarn,
  children,
}: Props) {
  const [isPicking, setIsPicking] = useState(false);
  const { strategy, useGraphRag, analyzeDocs } = options;
  // Merges into the options of this render. Two calls before the parent renders again would start
  // from the same object, and the second would undo the first, so fields that belong together go
  // in one call.
  const change = (fields: Partial<ChatOptions>) => onChange({ ...options, ...fields });
  // Switching to "auto" only hides the manual settings: their values stay in the options and are
  // there again with "manual".
  const isManual = strategy === "manual";

  return (
    <>
      <ComposerLine>
        <span>Режим ответа</span>
        <Segments
          label="Режим ответа"
          options={STRATEGIES}
          value={strategy}
          onChange={(strategy) => change({ strategy })}
        />
        <Button
          tone="ghost"
          small
          icon="fileText"
          iconSize={13}
          onClick={() => {
            // Whoever has chosen goes on writing: the dialog gives the focus back to where it was.
            field.current?.focus();
            setIsPicking(true);
          }}
        >
          Документы для анализа
        </Button>
        {analyzeDocs.length > 0 && <Badge tone="accent">Документы · {analyzeDocs.length}</Badge>}
        {children}
      </ComposerLine>
      {(isManual || analyzeDocs.length > 0) && (
        <ComposerMore>
          {analyzeDocs.length > 0 && (
            <ComposerLine>
              {analyzeDocs.map(({ id, title }) => (
                <Token
                  key={id}
                  name={title}
                  onRemove={() => change({ analyzeDocs: analyzeDocs.filter((other) => other.id !== id) })}
                />
              ))}
              {!(isManual && useGraphRag) && (
                <p className="note">Учитываются в режиме «Вручную» с отметкой «Ваши данные»</p>
              )}
            </ComposerLine>
          )}
          {isManual && (
            <ComposerLine apart>
              <Checkbox checked={useGraphRag} onChange={(useGraphRag) => change({ useGraphRag })}>
                Ваши данные
              </Checkbox>
              {useGraphRag && !isStreaming && <SearchOptions options={options} onChange={change} />}
            </ComposerLine>
          )}
          {isManual && useGraphRag && !isStreaming && (
            <ComposerLine>
              <TagFilter {...options} onChange={change} />
            </ComposerLine>
          )}
          {/* It comes with the question, when the answer has already begun. */}
          {tagWarn && (
            <ComposerLine>
              <p role="status">{tagWarn}</p>
            </ComposerLine>
          )}
        </ComposerMore>
      )}
      {isPicking && (
        <DocumentPicker
          chosen={analyzeDocs}
          onChange={(analyzeDocs: AnalyzedDocument[]) => change({ analyzeDocs })}
          messageText={text}
          onInsert={(references) => insertIntoField(field.current, references, onText)}
          onClose={() => setIsPicking(false)}
        />
      )}
    </>
  );
}

/**
 * Takes partial changes, unlike the panel's own onChange: the panel passes its merging function
 * here.
 */
type SearchProps = { options: ChatOptions; onChange: (change: Partial<ChatOptions>) => void };

/**
 * The mode is found by the position of the picked option, so the options must be drawn in the
 * order of GraphModeOptions. With nothing picked the index is -1, the lookup gives undefined and
 * the present mode stays. The chapter count is offered only while splitting is on; the hint on
 * speed needs splitting and a multi-stage value of 3 or more.
 */
function SearchOptions({ options, onChange }: SearchProps) {
  const { graphMode, multiStage, splitSubtasks, maxChapters } = options;
  return (
    <>
      <Setting label="Режим">
        <Select
          // Room for each of its choices, so that what follows stays where it is.
          style={{ minWidth: 140 }}
          value={graphMode}
          onChange={({ target }) =>
            onChange({ graphMode: GraphModeOptions[target.selectedIndex]?.value ?? graphMode })
          }
        >
          {GraphModeOptions.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      </Setting>
      <NumberSetting
        label="Многоэтапный поиск"
        choices={STAGES}
        value={multiStage}
        onChange={(multiStage) => onChange({ multiStage })}
      />
      <Checkbox checked={splitSubtasks} onChange={(splitSubtasks) => onChange({ splitSubtasks })}>
        Разбить на подзадачи
      </Checkbox>
      {splitSubtasks && (
        <NumberSetting
          label="Глав"
          choices={CHAPTERS}
          value={maxChapters}
          onChange={(maxChapters) => onChange({ maxChapters })}
        />
      )}
      {splitSubtasks && multiStage > 2 && (
        <p className="note">
          С разбивкой на подзадачи ответ готовится быстрее, если многоэтапный поиск — 2 или меньше
        </p>
      )}
    </>
  );
}

type NumberProps = {
  label: string;
  /**
   * Must be distinct, as they serve as keys, and should contain the current value, or the select
   * has no option to show for it.
   */
  choices: number[];
  value: number;
  onChange: (value: number) => void;
};

/**
 * A select gives its value as text, so "3" is turned back into 3 before it is reported. Zero is
 * falsy and is drawn as "Off", yet its option still carries 0.
 */
function NumberSetting({ label, choices, value, onChange }: NumberProps) {
  return (
    <Setting label={label}>
      <Select value={value} onChange={({ target }) => onChange(Number(target.value))}>
        {choices.map((choice) => (
          <option key={choice} value={choice}>
            {choice || "Off"}
          </option>
        ))}
      </Select>
    </Setting>
  );
}
