/*
 * Defines the options of a question with their usual values, and reads stored ones back.
 * `readChatOptions` does not throw on broken JSON and judges each field by itself, so a damaged
 * one does not cost the others. In lists only the items that fail their check are dropped.
 */
import type { AnalyzedDocument, GraphMode, TagMatchMode } from "../../domain/utils/chat.ts";

/** How a question is to be answered. All but `strategy` counts only when that is "manual". */
export type ChatOptions = {
  strategy: "auto" | "manual";
  useGraphRag: boolean;
  graphMode: GraphMode;
  /** How many times the assistant searches; 0 leaves it at one search. */
  multiStage: number;
  splitSubtasks: boolean;
  /**
   * Counts only together with `splitSubtasks`; otherwise `buildSendRequest` sends 10 in its place.
   */
  maxChapters: number;
  analyzeDocs: AnalyzedDocument[];
  /** By their local ids. */
  selectedTags: { id: number; name: string }[];
  tagMatchMode: TagMatchMode;
};

export const DEFAULT_CHAT_OPTIONS: ChatOptions = {
  strategy: "auto",
  useGraphRag: true,
  graphMode: "hybrid",
  multiStage: 6,
  splitSubtasks: false,
  maxChapters: 10,
  analyzeDocs: [],
  selectedTags: [],
  tagMatchMode: "any",
};

/**
 * Serves also as the list of valid modes: a stored mode that is not in it is read as "hybrid".
 */
export const GraphModeOptions: readonly { value: GraphMode; label: string }[] = [
  { value: "agent_pattern", label: "Умный (Паттерн)" },
  { value: "agent_llm", label: "Умный (LLM)" },
  { value: "agent_mangle", label: "Умный (Правила)" },
  { value: "vector", label: "Только вектор" },
  { value: "hybrid", label: "Гибрид" },
  { value: "cypher", label: "Обход графа" },
];

/** Reads options that were stored as JSON. What is missing or damaged gets its usual value. */
export function readChatOptions(json: string | null | undefined): ChatOptions {
  const stored = parseRecord(json);
  const { multiStage, maxChapters } = DEFAULT_CHAT_OPTIONS;
  return {
    strategy: stored.strategy === "manual" ? "manual" : "auto",
    useGraphRag: stored.useGraphRag !== false,
    graphMode: GraphModeOptions.find(({ value }) => value === stored.graphMode)?.value ?? "hybrid",
    multiStage: wholeNumber(stored.multiStage) ?? multiStage,
    splitSubtasks: stored.splitSubtasks === true,
    maxChapters: wholeNumber(stored.maxChapters) ?? maxChapters,
    analyzeDocs: listOf(stored.analyzeDocs, isDocument),
    selectedTags: listOf(stored.selectedTags, isTag),
    tagMatchMode: stored.tagMatchMode === "all" ? "all" : "any",
  };
}

/**
 * Text that cannot be parsed and JSON that holds no object, such as 7 or null, both give an empty
 * record, from which each option gets its default.
 */
function parseRecord(json: string | null | undefined): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(json ?? "");
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

/**
 * An array passes, too, but has none of the option names, so "[]" still gives the defaults.
 */
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;

/**
 * 2.5 and "4" give null and so lead to the default, while 0 stays 0, because the caller falls back
 * with `??`.
 */
const wholeNumber = (value: unknown) => (Number.isInteger(value) ? Number(value) : null);

/**
 * The items that pass keep their order.
 */
const listOf = <Item>(value: unknown, isItem: (item: unknown) => item is Item) =>
  Array.isArray(value) ? value.filter(isItem) : [];

const isDocument = (item: unknown): item is AnalyzedDocument =>
  isRecord(item) && typeof item.id === "number" && typeof item.title === "string";

const isTag = (item: unknown): item is ChatOptions["selectedTags"][number] =>
  isRecord(item) && typeof item.id === "number" && typeof item.name === "string";
