import type { FileSystem } from "../../../platform/FileSystem.ts";
import { errorMessage } from "../../utils/errorMessage.ts";

const KORVAN_FOLDER_NAME = "Korvan";
const BACKUPS_SUBFOLDER = "Бэкапы";

/** The application's own folder among its documents, for what the user has chosen no other place for. */
export class DocumentDownloadStorage {
  readonly #files: FileSystem;

  constructor({ files }: { files: FileSystem }) {
    this.#files = files;
  }

  /** Null when it cannot be made. */
  async getAppKorvanFolder() {
    try {
      return await this.#ensureFolder(this.#files.documentDirectory + KORVAN_FOLDER_NAME);
    } catch (error) {
      console.warn("[DocumentDownloadStorage] app folder unavailable:", errorMessage(error));
      return null;
    }
  }

  /** Ends with "/"; null when it cannot be made. */
  async getAppBackupsFolder() {
    const appFolder = await this.getAppKorvanFolder();
    if (!appFolder) return null;
    try {
      return `${await this.#ensureFolder(`${appFolder}/${BACKUPS_SUBFOLDER}`)}/`;
    } catch (error) {
      console.warn("[DocumentDownloadStorage] backups folder unavailable:", errorMessage(error));
      return null;
    }
  }

  /** The folder of a group inside the given one, or that one itself when there is no group. */
  async ensureGroupSubfolderAt(folder: string, groupShortName: string | null) {
    const parent = folder.replace(/\/+$/, "");
    return groupShortName ? await this.#ensureFolder(`${parent}/${sanitizeName(groupShortName)}`) : parent;
  }

  /** Replaces a file of the same name; answers the address of the file. */
  async saveOrUpdateBinaryFileAtPath(folder: string | null, fileName: string, base64: string) {
    if (!folder) throw new Error("Папка не выбрана");
    const address = toFileUri(`${folder}/${sanitizeName(fileName)}`);
    await this.#files.writeAsStringAsync(address, base64, { encoding: "base64" });
    return address;
  }

  async #ensureFolder(path: string) {
    const address = toFileUri(path);
    await this.#files.makeDirectoryAsync(address);
    return address;
  }
}

export function sanitizeName(name: string) {
  return name.replace(/[/\\:*?"<>|]/g, "_");
}

function toFileUri(path: string) {
  const plainPath = path.replace(/^file:\/\//, "").replace(/\/+$/, "");
  return `file://${plainPath.replace(/\/+/g, "/")}`;
}
