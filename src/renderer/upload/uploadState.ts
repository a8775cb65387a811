import type { MergeDraft } from "../../main-domain/mergeDraftCommands.ts";
import type { InGroup } from "../../main-domain/titleInGroup.ts";
import type { PageList } from "../documentPages/pageList.ts";

/** A chosen file that becomes a document of its own. */
export type NamedFile = {
  path: string;
  name: string;
  title: string;
  /** What its text or its name has given, be it the same as for others. */
  proposedTitle: string;
  inGroup?: InGroup;
  /** Why it was not sent. */
  error: string | null;
  /** It is a photo of which a part is missing. */
  isDamaged?: boolean;
  /** The lines of its first pages, when there are any. */
  textPages?: string[][];
  /** They may be gibberish, so that no title is made of them. */
  isDoubtful?: boolean;
  /** The user has written the title, so nothing else may. */
  isTitleTyped?: boolean;
};

/** What was chosen, and what has become of it so far. */
type Choice = PageList & {
  /** Which dialog is open. */
  step: "none" | "picking" | "reading" | "method" | "names" | "merge";
  /** While the chosen files are read for their titles and pages. */
  reading: { count: number; of: number } | null;
  files: NamedFile[];
  /** The files are those that are left of more. */
  isRetry: boolean;
  /** The first pages of scans are recognised for the titles of their files. */
  readsScans: boolean;
  /** Keys of those that were recognised, or could not be. */
  triedPages: string[];
  /** Of the document that all pages together become. */
  title: string;
  isTitleTyped: boolean;
  /** The user has changed the pages or their title. */
  isEdited: boolean;
  isAdding: boolean;
  isSending: boolean;
  error: string | null;
};

export type UploadState = Choice & {
  /** A merge that was begun and not finished. */
  draft: MergeDraft | null;
  /** How the last upload went; leaves by itself. */
  notice: string | null;
  /** Rises with every upload that has brought something on its way. */
  uploads: number;
};

export const NOTHING_CHOSEN: Choice = {
  step: "none",
  reading: null,
  files: [],
  isRetry: false,
  pages: [],
  leftOut: [],
  readsScans: false,
  triedPages: [],
  title: "",
  isTitleTyped: false,
  isEdited: false,
  isAdding: false,
  isSending: false,
  error: null,
};
