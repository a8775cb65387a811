import type { OpenFileOptions } from "./DesktopShell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";

/**
 * The system's dialog, modal to the window of the page. The browser opens it in the folder of the last choice, also
 * after a restart, and gives it its own title.
 */
export async function openFileDialog(session: DevToolsSession, { filters }: OpenFileOptions) {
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
  return { cancelled: paths.length === 0, paths };
}
