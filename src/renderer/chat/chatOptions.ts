import type { AnalyzedDocument, GraphMode, TagMatchMode } from "../../domain/utils/chat.ts";

/** How a question is to be answered. All but `strategy` counts only when that is "manual". */
export type ChatOptions = {
  strategy: "auto" | "manual";
  useGraphRag: boolean;
  graphMode: GraphMode;
  multiStage: number;
  splitSubtasks: boolean;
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
