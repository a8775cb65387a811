import type { ViewName } from "../../domain/utils/tabView.ts";

type Options = { title?: string; activate?: boolean; sectionFrom?: ViewName; expandText?: boolean };

/** Opens a document, by its server id, in a tab of its own. */
export type OpenDocumentRef = (serverId: number, options: Options) => unknown;
