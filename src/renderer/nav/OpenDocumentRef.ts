/** Opens a document, by its server id, in a tab of its own. */
export type OpenDocumentRef = (serverId: number, options: { title?: string; activate?: boolean }) => void;
