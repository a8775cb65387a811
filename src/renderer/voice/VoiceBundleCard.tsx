/*
 * Shows one voice package with its size, the state of its download and the buttons that fit. The
 * card changes nothing itself: it passes the chosen action to its owner and draws whatever `info`
 * it is given next. Only the question before a deletion is kept here, as state of the delete
 * button.
 */
import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { Package } from "../kit/controls/Package.tsx";
import { formatMegabytes } from "../lib/format.ts";
import { type Bundle, isRunning, percentOf, type VoiceDownloadEvent } from "./useVoiceStatus.ts";

export type BundleAction = "download" | "cancel" | "delete";

type Props = { info: Bundle; onAction: (action: BundleAction) => void };

export function VoiceBundleCard({ info, onAction }: Props) {
  const { label, sizeNote, installed, sizeBytes, download } = info;
  // A running download goes first: it offers to cancel even when the package is installed. An
  // installed one without a download can only be deleted.
  const isDownloading = isRunning(download);
  return (
    <Package
      title={label}
      note={installed ? `Установлен · ${formatMegabytes(sizeBytes)}` : `Не установлен · ${sizeNote}`}
      progress={isDownloading ? download.progress : undefined}
      status={download && describeDownload(download)}
    >
      {(isDownloading || !installed) && (
        <Button onClick={() => onAction(isDownloading ? "cancel" : "download")}>
          {isDownloading ? "Отменить" : "Скачать"}
        </Button>
      )}
      {installed && <DeleteButton onDelete={() => onAction("delete")} />}
    </Package>
  );
}

/**
 * Needs two presses: the first only swaps the button for the question, the second calls
 * `onDelete`.
 */
function DeleteButton({ onDelete }: { onDelete: () => void }) {
  const [asks, setAsks] = useState(false);
  if (!asks) {
    return (
      <Button tone="ghost-danger" onClick={() => setAsks(true)}>
        Удалить
      </Button>
    );
  }
  // The way back stands where the first press was: a double click deletes nothing.
  return (
    <>
      <Button
        tone="danger"
        onClick={() => {
          // Takes the question back first, so that a package still shown as installed afterwards
          // asks anew.
          setAsks(false);
          onDelete();
        }}
      >
        Удалить пакет
      </Button>
      <Button tone="ghost" onClick={() => setAsks(false)}>
        Не удалять
      </Button>
    </>
  );
}

/**
 * Puts the phase into words; a failure without a message gets a general one.
 */
function describeDownload(download: VoiceDownloadEvent) {
  const { phase, bytes, totalBytes, fileIndex, fileCount, message } = download;
  if (phase === "manifest") return "Проверяем пакет…";
  if (phase === "preparing") return "Подготавливаем пакет…";
  if (phase === "error") return `Ошибка: ${message ?? "не удалось скачать"}`;
  // Other phases have no status line, and the amounts below are put together only while files are
  // being fetched.
  if (phase !== "downloading") return null;
  const amount = `${formatMegabytes(bytes)} из ${formatMegabytes(totalBytes)}`;
  return `Скачиваем: ${percentOf(download)} · ${amount} (файл ${fileIndex}/${fileCount})`;
}
