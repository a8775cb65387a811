import { createHash } from "node:crypto";
import type { ArticleRow } from "../../repositories/ArticleRepository.ts";
import type { ConferenceRow } from "../../repositories/ConferenceRepository.ts";
import type { DocumentRow } from "../../repositories/DocumentRepository.ts";
import type { MappedType } from "../../repositories/EntitySyncMapRepository.ts";
import type { TagRow } from "../../repositories/TagRepository.ts";
import { plainValue } from "../../utils/plainValue.ts";

type Columns = {
  tag: (keyof TagRow)[];
  article: (keyof ArticleRow)[];
  conference: (keyof ConferenceRow)[];
  document: (keyof DocumentRow)[];
};

/** What a row says, without what the server may fill in. */
const CONTENT: Columns = {
  tag: ["name", "description"],
  article: ["title", "description", "status", "access_level"],
  conference: ["title", "description", "conference_type", "access_level", "scheduled_at", "duration_minutes"],
  document: ["title", "description", "content"],
};

/** By this a row on the server's list is known again that was sent from here. */
export function contentDigest(type: MappedType, row: object) {
  const values = new Map(Object.entries(row));
  const content = CONTENT[type].map((column) => plainValue(values.get(column)));
  return createHash("sha256").update(JSON.stringify(content)).digest("hex");
}
