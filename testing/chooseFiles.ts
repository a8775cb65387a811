import type { Page } from "playwright-core";

/** Answers the file dialog that `action` opens. The application reads the files from their places on the disk. */
export async function chooseFiles(page: Page, files: string[], action: () => Promise<void>) {
  const session = await page.context().newCDPSession(page);
  await session.send("Page.enable");
  await session.send("Page.setInterceptFileChooserDialog", { enabled: true });
  const opened = new Promise<number>((resolve) => {
    session.once("Page.fileChooserOpened", ({ backendNodeId = 0 }) => resolve(backendNodeId));
  });
  await action();
  await session.send("DOM.setFileInputFiles", { files, backendNodeId: await opened });
  await session.detach();
}
