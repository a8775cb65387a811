/*
 * Offers three ways to install a downloaded Linux package: copy a terminal command, show the file
 * in its folder, or open the system installer. Each click goes through `run`, which marks the
 * button busy, waits for the work and shows the sentence it returns. The work functions phrase
 * refusals as such sentences too, so success and failure share one status line.
 */
import { useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { copyText } from "../lib/copyText.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import "./UpdateLinuxInstallActions.css";

type Action = "copy" | "folder" | "installer";

/**
 * Defined outside the component so that the live-data hook gets the same function on every render.
 */
const readCommand = () => callDomain("updates.installCommand");
const UNKNOWN = "неизвестная причина";

/** The ways to install a downloaded package. `onNeedRedownload` hears that the file is not there any more. */
export function UpdateLinuxInstallActions({
  onNeedRedownload,
}: {
  onNeedRedownload: (reason: string) => void;
}) {
  const { data: answer } = useLiveData(readCommand);
  // Null both before the answer arrives and after a refusal; the copy button is disabled in either
  // case.
  const command = answer?.ok ? answer.command : null;
  const [busy, setBusy] = useState<Action | null>(null);
  const [result, setResult] = useState<string | null>(null);

  // Expects `work` to resolve with the text to show, or with null to leave the earlier text
  // standing.
  async function run(action: Action, work: () => Promise<string | null>) {
    setBusy(action);
    const outcome = await work();
    if (outcome) setResult(outcome);
    // Clears only its own mark. If "folder" is started while "copy" still runs, the end of "copy"
    // finds "folder" and leaves it busy.
    setBusy((newest) => (newest === action ? null : newest));
  }

  async function copyCommand() {
    return (await copyText(command ?? ""))
      ? "Команда скопирована. Откройте терминал, вставьте её (Ctrl+Shift+V) и нажмите Enter — спросит пароль. После установки запустите Korvan заново."
      : "Не удалось скопировать автоматически — выделите команду выше и скопируйте вручную (Ctrl+C).";
  }

  async function showInFolder() {
    const failed = (reason: string) => `Не удалось открыть папку: ${reason}. Файл лежит в папке загрузок.`;
    try {
      const shown = await callDomain("updates.showInFolder");
      return shown.ok ? "Открыта папка загрузок — файл обновления выделен." : failed(shown.error ?? UNKNOWN);
    } catch (error) {
      return failed(errorMessage(error));
    }
  }

  async function openInstaller() {
    try {
      const opened = await callDomain("updates.openInstaller");
      if (!opened.ok) {
        const { error, needRedownload } = opened;
        // A refusal has two meanings. With the file still there, the user is pointed to the
        // command; with the file gone, the owner is told instead and null keeps this status line
        // unchanged.
        if (!needRedownload) {
          return `Установщик не открылся: ${error ?? UNKNOWN}. Воспользуйтесь командой выше — она надёжнее.`;
        }
        onNeedRedownload(error ?? "Файл обновления удалён из папки загрузок");
        return null;
      }
      // "timeout" comes with `ok` set, yet no window was seen to open, so it gets its own advice.
      if (opened.opened !== "timeout") {
        return (
          "Подтвердите установку в открывшемся окне. " +
          "Если открылся архив, закройте его и воспользуйтесь командой выше."
        );
      }
      // Splits on either kind of slash: "/tmp/a/pkg.deb" gives "pkg.deb". Without a path the name
      // is left out of the sentence.
      const fileName = opened.path?.split(/[\\/]/).at(-1);
      return (
        "Окно установки не открылось автоматически. Файл обновления уже скачан в папку загрузок" +
        `${fileName ? `: ${fileName}` : ""} — установите его оттуда (команда выше надёжнее).`
      );
    } catch (error) {
      return `Установщик не открылся: ${errorMessage(error)}. Воспользуйтесь командой выше.`;
    }
  }

  // The command's box is drawn empty while the answer is awaited, and disappears if the answer
  // brings no command.
  return (
    <>
      {(command || !answer) && <code className="install-command">{command}</code>}
      <div className="row">
        <Button
          tone="accent"
          icon="copy"
          disabled={!command}
          busy={busy === "copy"}
          busyLabel="Копируем…"
          onClick={() => run("copy", copyCommand)}
        >
          Скопировать команду установки
        </Button>
        <Button busy={busy === "folder"} busyLabel="Открываем…" onClick={() => run("folder", showInFolder)}>
          Показать в папке
        </Button>
        <Button
          tone="ghost"
          busy={busy === "installer"}
          busyLabel="Открываем…"
          onClick={() => run("installer", openInstaller)}
        >
          Открыть установку
        </Button>
      </div>
      <p role="status" className="install-result">
        {result}
      </p>
    </>
  );
}
