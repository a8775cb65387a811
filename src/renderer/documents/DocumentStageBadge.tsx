import type { ComponentProps } from "react";
import type { DocumentStageInfo } from "../../domain/utils/documentStage.ts";
import { Badge } from "../kit/controls/Badge.tsx";

const TONES: Partial<Record<DocumentStageInfo["stage"], ComponentProps<typeof Badge>["tone"]>> = {
  processing: "warning",
  gav: "info",
  error: "danger",
};

/** Where the server stands with a document. Nothing for one that is ready: the usual state is silent. */
export function DocumentStageBadge({ stage, label, detail }: DocumentStageInfo) {
  if (stage === "ready" || stage === "unknown") return null;
  return (
    <Badge tone={TONES[stage]} busy={stage === "processing"} title={detail}>
      {label}
    </Badge>
  );
}
