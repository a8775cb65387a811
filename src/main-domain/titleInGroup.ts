import { stat } from "node:fs/promises";
import { type PickedFile, pickedName } from "../domain/services/documents/pickedFile.ts";
import { documents, uploads } from "./services.ts";

/** What the group has already, or will have once its queue is sent: the file itself, or another one with its title. */
export type InGroup = "file" | "title" | null;

/**
 * A file that the group has keeps the title that it has there: the server then refuses it, and whoever has chosen the same
 * fifty scans twice learns that they are there.
 */
export async function titleInGroup(
  title: string,
  file: PickedFile,
): Promise<{ title: string; inGroup: InGroup }> {
  try {
    const filename = pickedName(file);
    const { size: filesize } = await stat(file.path ?? "");
    const waiting = await uploads.forDisplay();
    const same = waiting.find((upload) => upload.pdf_filename === filename && upload.filesize === filesize);
    const titleThere = same?.title ?? (await documents.getTitleOfFile({ filename, filesize }));
    if (titleThere) return { title: titleThere, inGroup: "file" };
    const isTaken = waiting.some((upload) => upload.title === title) || (await documents.hasTitle(title));
    return { title, inGroup: isTaken ? "title" : null };
  } catch {
    // The server has the last word.
    return { title, inGroup: null };
  }
}
