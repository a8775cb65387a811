/*
 * Sums up how far the AI processing of a document has come: a status badge, a line of facts, and
 * notes that depend on the state. The step-by-step part belongs to the caller, whose `trace`
 * carries the open flag, the data and the toggle; here it is only drawn. `TraceCard` deals with
 * waiting, messages and missing data first, so `TraceSteps` can count on a trace to list and to
 * search for a failed step.
 */
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import type { DocumentTrace } from "../../domain/services/client/documents.ts";
import type { DocumentStatus } from "../../domain/utils/documentStage.ts";
import { pipelineStageLabel } from "../../domain/utils/pipelineStageLabel.ts";
import { DocumentStatusBadge } from "../documents/DocumentStatusBadge.tsx";
import { Block } from "../kit/Block.tsx";
import { bringIntoSight } from "../kit/bringIntoSight.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Icon } from "../kit/Icon.tsx";
import { formatUtc3Seconds } from "../lib/format.ts";
import { FactsLine } from "./FactsLine.tsx";
import { formatStepDuration } from "./formatStepDuration.ts";
import type { ProcessingTrace } from "./useProcessingTrace.ts";
import "./ProcessingBlock.css";

type Props = {
  doc: DocumentRow;
  status: DocumentStatus;
  gavPending: boolean;
  /**
   * The note shows only the part before the first colon; the full text is in its tooltip.
   */
  graphError: string | null;
  trace: ProcessingTrace;
};

/**
 * In characters. A reason of 400 is cut to its first 160, so that a long message does not fill the
 * block.
 */
const LONGEST_ERROR = 160;

/** What the AI has made of a document, and where it stopped. */
export function ProcessingBlock({ doc, status, gavPending, graphError, trace }: Props) {
  const isOnServer = doc.server_id !== null;
  // A count of 0 and a missing one both count as lacking. A document with a `server_id`, a count
  // of 0 and a finished status gets the note; with `gavPending`, or while it is processing, it
  // does not, since fragments may still come.
  const lacksFragments = isOnServer && !gavPending && status !== "processing" && !doc.graph_chunk_count;

  return (
    <Block
      title="Обработка ИИ"
      beside={<DocumentStatusBadge status={status} />}
      commands={
        isOnServer && (
          <Button
            tone="ghost"
            small
            aria-expanded={trace.isOpen}
            title="Разобрать обработку по шагам: что уже готово и на чём остановилось"
            onClick={trace.toggle}
          >
            {trace.isOpen ? "Скрыть" : "Подробно"}
          </Button>
        )
      }
    >
      {trace.isOpen && <TraceCard trace={trace} />}
      <FactsLine>
        <span>
          В базе ИИ: <b>{doc.graph_indexed ? "да" : "нет"}</b>
        </span>
        {doc.graph_indexed_at && (
          <span>
            Сохранён в граф: <b>{formatUtc3Seconds(doc.graph_indexed_at)}</b>
          </span>
        )}
        <span>
          Фрагментов: <b>{isOnServer ? (doc.graph_chunk_count ?? 0) : "—"}</b>
        </span>
        <span>
          Embedding: <b>{doc.has_embedding ? "есть" : "нет"}</b>
        </span>
      </FactsLine>
      {lacksFragments && (
        <p className="note">
          Фрагментов нет — ИИ не увидит содержимое этого документа. Может помочь «Полная переобработка».
        </p>
      )}
      {gavPending && <p className="note">ИИ изучает документ…</p>}
      {graphError && (
        <p className="note" title={graphError}>
          Обработка прервалась на этапе «{stageOf(graphError)}»
        </p>
      )}
      {status === "processing" && <p className="note">Опрос каждые 15 сек…</p>}
    </Block>
  );
}

function TraceCard({ trace: { isBusy, message, data } }: { trace: ProcessingTrace }) {
  // Waiting wins over a message, and a message over data, so steps read earlier are not drawn
  // while either of the two holds.
  if (isBusy || message || !data) {
    const text = isBusy ? "Загружаем подробности…" : (message ?? "Подробностей пока нет.");
    return (
      <p className="note" role="status">
        {text}
      </p>
    );
  }
  return <TraceSteps {...data} />;
}

function TraceSteps({ steps, total_duration_seconds: total }: DocumentTrace) {
  // Only the first failed step is explained below the list; any further one still has its mark in
  // the list.
  const failed = steps.find(({ status }) => status === "failed");
  // The step's own `error` comes before the one in `details`. With neither, the reason is an empty
  // string and the error line names just the stage.
  const reason = (failed?.error ?? failed?.details?.error ?? "").slice(0, LONGEST_ERROR);
  return (
    <>
      <ol className="steps" ref={bringIntoSight}>
        {steps.map(({ step, status, duration_seconds }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a step may come twice, and none ever moves
          <li key={index} className={status}>
            <Icon name={STEP_ICONS[status] ?? "minus"} size={14} />
            <span>
              {pipelineStageLabel(step)}{" "}
              <span className="step-time">· {formatStepDuration(duration_seconds)}</span>
            </span>
          </li>
        ))}
      </ol>
      {failed && (
        <ErrorLine>
          Обработка прервалась: {pipelineStageLabel(failed.step)}.
          {reason && (
            // Its last sentence may have no full stop.
            <>
              {" "}
              {reason}
              <br />
            </>
          )}{" "}
          Может помочь «Полная переобработка».
        </ErrorLine>
      )}
      {total > 0 && <p className="note">Всего: {formatStepDuration(total)}</p>}
    </>
  );
}

/**
 * `Partial` makes the lookup possibly undefined, and the caller then falls back to `minus`, so a
 * status not listed here still gets an icon.
 */
const STEP_ICONS: Partial<Record<string, "check" | "x">> = { success: "check", failed: "x" };

/** The server begins its message with the stage. */
function stageOf(graphError: string) {
  // The limit of 1 keeps what stands before the first colon: "embedding: timeout: 30" gives
  // "embedding". A message without a colon is taken whole, and one that begins with a colon gives
  // the general word instead.
  return (graphError.split(":", 1)[0] || "обработки").trim();
}
