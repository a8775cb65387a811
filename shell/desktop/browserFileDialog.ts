import type { OpenFileOptions } from "./DesktopShell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";

/**
 * The dialog that the browser has for its pages, modal to the window. It opens in the folder of the last choice, also
 * after a restart, with a title of its own, and takes the Enter key and a double click for a cancellation.
 */
export async function showBrowserFileDialog(session: DevToolsSession, { filters }: OpenFileOptions) {
  const extensions = filters[0]?.extensions.filter((extension) => extension !== "*") ?? [];
  const accept = extensions.map((extension) => `.${extension}`).join();
  const { result, exceptionDetails } = await session.call("Runtime.evaluate", {
    expression: `new Promise((resolve) => {
      const input = Object.assign(document.createElement("input"), {
        type: "file",
        multiple: true,
        accept: ${JSON.stringify(accept)},
      });
      input.onchange = input.oncancel = () => resolve([...input.files]);
      input.click();
    })`,
    userGesture: true,
    awaitPromise: true,
  });
  const { objectId } = result;
  if (exceptionDetails || !objectId) throw new Error(exceptionDetails?.text ?? "The page opened no dialog");

  const { result: members } = await session.call("Runtime.getProperties", { objectId, ownProperties: true });
  const files = members.filter(({ name, value }) => /^\d+$/.test(name) && value?.objectId);
  const paths = await Promise.all(
    files.map(async ({ value }) => {
      const { path } = await session.call("DOM.getFileInfo", { objectId: value?.objectId ?? "" });
      return path;
    }),
  );
  session.post("Runtime.releaseObject", { objectId });
  return paths;
}
