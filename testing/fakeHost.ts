import { join } from "node:path";
import type { Host, StringEncryption } from "../src/platform/Host.ts";

/** What the desktop gives the domain layer: the user's folders lie in `folder`, and files are opened by nobody. */
export function fakeHost({ folder, encryption }: { folder: string; encryption: StringEncryption }) {
  const openedFiles: string[] = [];
  const shownFiles: string[] = [];
  const host: Host = {
    encryption,
    documentsFolder: join(folder, "Documents"),
    downloadsFolder: join(folder, "Downloads"),
    async openPath(path) {
      openedFiles.push(path);
      return true;
    },
    showItemInFolder: async (path) => void shownFiles.push(path),
    nativeSwitches: async () => [],
    shellVersion: () => null,
  };
  return { ...host, openedFiles, shownFiles };
}
