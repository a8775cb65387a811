import type { ListedDocument } from "../../domain/repositories/DocumentRepository.ts";
import type { DocumentStageInfo } from "../../domain/utils/documentStage.ts";
import { formatFileSize } from "../lib/format.ts";
import { DocumentStageBadge } from "./DocumentStageBadge.tsx";
import { documentName } from "./documentName.ts";

type Props = { document: ListedDocument; stage: DocumentStageInfo };

/** What a list says of a document: its name, where it stands, and what one may want to know besides. */
export function DocumentListRow({ document, stage }: Props) {
  return (
    <>
      <span className="document-title">
        <span className="ellipsis">{documentName(document)}</span>
        <DocumentStageBadge {...stage} />
      </span>
      <span className="note tabular ellipsis">{factsAbout(document, stage.stage)}</span>
    </>
  );
}

function factsAbout(document: ListedDocument, stage: DocumentStageInfo["stage"]) {
  const { filesize, server_id, graph_chunk_count, graph_indexed } = document;
  // Before and during its processing a document has no fragments yet, and that is no news.
  const lacksFragments = !graph_chunk_count && !["local", "processing", "gav"].includes(stage);
  const facts = [
    formatFileSize(filesize),
    server_id && `id ${server_id}`,
    graph_chunk_count && `${graph_chunk_count} фрагм.`,
    graph_indexed ? "в графе" : lacksFragments && "без фрагм.",
  ];
  return facts.filter(Boolean).join(" · ");
}
