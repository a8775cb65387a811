import { asciiShadow, isAscii, log } from "./asciiShadow.ts";
import { winShortPath } from "./winShortPath.ts";

type Load = typeof process.dlopen;
type OnLoaded = (fileName: string, path: string) => void;

/**
 * On Windows a native module does not load from a path with letters outside ASCII, as under a user profile with
 * a Russian name. This makes every load try the path's short form first, then a copy of the module's folder, and tells
 * under which path it succeeded.
 */
export function installShortPathDlopen(onLoaded: OnLoaded = () => {}) {
  const standardLoad = process.dlopen as Load & { __korvanShortPath?: true };
  if (process.platform !== "win32" || standardLoad.__korvanShortPath) return;

  const load: Load = (module, fileName, ...flags) => {
    const loadFrom = (path: string) => {
      try {
        standardLoad(module, path, ...flags);
        onLoaded(fileName, path);
        return null;
      } catch (error) {
        return error instanceof Error ? error : new Error(String(error));
      }
    };
    if (!isAscii(fileName) && loadUnderAsciiPath(fileName, loadFrom)) return;
    standardLoad(module, fileName, ...flags);
  };
  process.dlopen = Object.assign(load, { __korvanShortPath: true });
}

/** `loadFrom` answers the failure, or null when the module is loaded. */
function loadUnderAsciiPath(fileName: string, loadFrom: (path: string) => Error | null) {
  const short = winShortPath(fileName);
  if (short && short !== fileName) {
    if (isAscii(short)) {
      const failure = loadFrom(short);
      if (!failure) return true;
      log(`8.3-путь не загрузился (${failure.message}) — пробуем ASCII-копию`);
    } else {
      log("8.3 не сократил путь до ASCII — сразу ASCII-копия");
    }
  }

  const shadow = asciiShadow(fileName);
  const failure = shadow && loadFrom(shadow);
  if (failure) {
    log(`ASCII-путь тоже не загрузился (${failure.message}) — вероятно битность/повреждение файла`);
  }
  return shadow !== null && !failure;
}
