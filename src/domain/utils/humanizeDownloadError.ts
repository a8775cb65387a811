import { errorMessage } from "./errorMessage.ts";
import { humanizeError } from "./humanizeError.ts";

/** What went wrong while a file was brought or written; null when the error speaks for itself. */
export function humanizeDownloadError(error: unknown) {
  const { status, code } = (error ?? {}) as { status?: unknown; code?: unknown };
  const message = errorMessage(error);
  if (status === 404 || message.includes("Download 404")) {
    return "Документ не найден на сервере — возможно, он был удалён. Обновите список документов и попробуйте ещё раз.";
  }
  if (code === "EBUSY" || code === "EPERM" || /EBUSY|resource busy/.test(message)) {
    return "Файл открыт в другой программе (например, в Word). Закройте его и попробуйте снова.";
  }
  const isTransport =
    /^(?:Download|Client|Server)\s+\d{3}/.test(message) ||
    /^(?:Network error:|Request timed out|Error invoking remote method)/i.test(message);
  return isTransport ? humanizeError(error) : null;
}

/** The first error stays as the cause, for the log. */
export function throwHumanized(error: unknown): never {
  const text = humanizeDownloadError(error);
  throw text === null ? error : new Error(text, { cause: error });
}
