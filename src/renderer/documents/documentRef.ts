type Text = string | null | undefined;

export type ReferredDocument = {
  id: number | string;
  server_id?: number | string | null;
  title?: Text;
  filename?: Text;
  filepath?: Text;
  local_file_uri?: Text;
  format?: Text;
};

const SHOWN_EXTENSIONS =
  "pdf doc docx odt xls xlsx ppt pptx txt rtf csv md html png jpg webp gif tif heic zip".split(" ");
const ALIASES: Record<string, string> = { jpeg: "jpg", tiff: "tif" };

const SHOWN_ENDING = new RegExp(`\\.(?:${SHOWN_EXTENSIONS.join("|")})[\\s.]*$`, "i");

/** How a message names a document: its title with the extension, and the number that leads back to it. */
export function formatDocumentRef(document: ReferredDocument) {
  const id = document.server_id ?? document.id;
  const title = document.title || document.filename || `Документ ${id}`;
  const extension = shownExtension(fileExtension(document) ?? document.format);
  const name = extension ? `${title.replace(SHOWN_ENDING, "").replace(/[\s.]+$/, "")}.${extension}` : title;
  return `${name} (документ ${id})`;
}

function fileExtension({ filename, filepath, local_file_uri }: ReferredDocument) {
  const ending = /\.([a-z0-9]{1,8})$/i.exec(filename || filepath || "")?.[1];
  return ending?.toLowerCase() ?? (/\.pdf$/i.test(local_file_uri ?? "") ? "pdf" : undefined);
}

function shownExtension(value: Text) {
  const extension = (value ?? "")
    .trim()
    .toLowerCase()
    .replace(/^[.\s]+/, "");
  const shown = ALIASES[extension] ?? extension;
  return SHOWN_EXTENSIONS.includes(shown) ? shown : null;
}
