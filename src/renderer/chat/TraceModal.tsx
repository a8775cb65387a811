/*
 * Loads the trace of one answer and shows it in a modal: the routing decision, the tool calls and
 * the messages of the model, then the whole record as JSON. Each of the first three is looked up
 * under several names and has no section when nothing is found; the last section still shows
 * whatever the record holds. `listOf` brings calls and messages to one shape, and `Call` draws
 * them.
 */
import { type ReactNode, useCallback } from "react";
import { Loading } from "../kit/controls/Loading.tsx";
import { LoadedModal } from "../kit/LoadedModal.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { type ServerRecord, textIn, valueIn } from "../lib/serverRecord.ts";
import "./TraceModal.css";

type Props = { traceId: string; onClose: () => void };

/** How the assistant came to an answer. */
export function TraceModal({ traceId, onClose }: Props) {
  // Changes only with `traceId`, so drawing the modal again does not hand a new reader to
  // `useLiveData`.
  const read = useCallback(() => callDomain("chat.getTrace", { traceId }), [traceId]);
  const trace = useLiveData(read);
  return (
    <LoadedModal title="Трассировка" width={720} answer={trace} onClose={onClose}>
      {(record) => (record ? <Trace record={record as ServerRecord} /> : <Loading />)}
    </LoadedModal>
  );
}

/** The server has called the same things by several names. */
function Trace({ record }: { record: ServerRecord }) {
  const routing = valueIn(record, "routing_decision", "routing", "routingDecision");
  // A call or message without a name of its own is numbered from 1 by its place in the list, so
  // the order of the record is kept as it came.
  const calls = listOf(valueIn(record, "tool_calls", "toolCalls", "tools"));
  const messages = listOf(valueIn(record, "llm_messages", "llmMessages", "messages"));
  return (
    <>
      {routing !== null && (
        <Section title="Маршрутизация">
          <Call values={[routing]} />
        </Section>
      )}
      {calls.length > 0 && (
        <Section title="Вызовы инструментов">
          {calls.map((call, index) => (
            <Call
              // biome-ignore lint/suspicious/noArrayIndexKey: a call has nothing but its place
              key={index}
              name={textIn(call, "name") || `Вызов ${index + 1}`}
              values={[valueIn(call, "input"), valueIn(call, "output", "result")]}
            />
          ))}
        </Section>
      )}
      {messages.length > 0 && (
        <Section title="LLM промпт/ответ">
          {messages.map((message, index) => (
            <Call
              // biome-ignore lint/suspicious/noArrayIndexKey: as above
              key={index}
              name={(textIn(message, "role") || `Сообщение ${index + 1}`).toUpperCase()}
              {...(typeof message.content === "string"
                ? { words: message.content }
                : { values: [message.content ?? message] })}
            />
          ))}
        </Section>
      )}
      <Section title="Полные данные">
        <Call values={[record]} />
      </Section>
    </>
  );
}

/**
 * Gives a list of records whatever came: null becomes an empty list, and a single value a list of
 * one. The plain value "search" becomes [{ name: "search", content: "search" }], so that as a call
 * it has a name and as a message it has words.
 */
function listOf(value: unknown): ServerRecord[] {
  if (value === null) return [];
  const list = Array.isArray(value) ? value : [value];
  // A name alone is a call, too.
  return list.map((item) =>
    typeof item === "object" && item !== null ? item : { name: item, content: item },
  );
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="trace">
      <h3>{title}</h3>
      {children}
    </section>
  );
}

/**
 * A message passes `words` when its content is a string, and otherwise `values`, so that plain
 * text is not shown with the quotes and escapes of JSON.
 */
type CallProps = { name?: string; words?: string; values?: unknown[] };

/** The values that are not null stand there as JSON. */
function Call({ name, words, values = [] }: CallProps) {
  // Empty `words` still get their paragraph, while an empty name is left out.
  return (
    <div className="trace-call">
      {name && <b>{name}</b>}
      {words !== undefined && <p className="words">{words}</p>}
      {values
        .filter((value) => value !== null)
        .map((value, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a value has nothing but its place
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it, too
          <pre key={index} tabIndex={0}>
            {JSON.stringify(value, null, 2)}
          </pre>
        ))}
    </div>
  );
}
