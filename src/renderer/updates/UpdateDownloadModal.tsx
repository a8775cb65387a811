/*
 * Walks the user through one download, from progress and verification to installation.
 * `useUpdateDownload` owns the process and reports a phase; the modal turns that phase into a body
 * and a set of buttons and passes clicks back to the hook. When the phase is "done" the platforms
 * part: Windows gets a restart button, the others get the Linux install actions in the body.
 */
import { type ReactNode, useState } from "react";
import { formatUpdateVersion } from "../../domain/utils/appVersions.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { ProgressBar } from "../kit/controls/ProgressBar.tsx";
import { useEvery } from "../kit/hooks/useEvery.ts";
import { Icon } from "../kit/Icon.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { formatDownloadSize, formatElapsed, formatTransferSpeed } from "./formatDownload.ts";
import { UpdateLinuxInstallActions } from "./UpdateLinuxInstallActions.tsx";
import { type OfferedBuild, useUpdateDownload } from "./useUpdateDownload.ts";
import "./UpdateDownloadModal.css";

type Props = {
  onClose: () => void;
  isWin: boolean;
  manifest: { version: string | null; buildNumber: unknown };
};
/**
 * Derived from the hook, so a change in what it returns is checked here as well.
 */
type Download = ReturnType<typeof useUpdateDownload>;

/**
 * Milliseconds without progress before the user is told that the server is slow.
 */
const SLOW_MS = 5000;

/** Fetches the offered build, and leads on to its installation. */
export function UpdateDownloadModal({ onClose, isWin, manifest }: Props) {
  const offer = { version: manifest.version, build: manifest.buildNumber };
  const download = useUpdateDownload(offer);
  const { phase, error, arrived } = download;
  const hasFailed = phase === "error";
  // Linux has no button in the footer for this phase, because its ways to install stand in the
  // body.
  const isReady = phase === "done" && isWin;

  // The window widens from 440 to 660 only for the Linux install actions. The error line depends
  // on `error` alone and not on the phase, so it can stand under any of the bodies.
  return (
    <ModalFrame
      title="Обновление Korvan"
      layer="upper"
      grows
      width={phase === "done" && !isWin ? 660 : 440}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{hasFailed ? "Закрыть" : "Позже"}</Button>
          {hasFailed && (
            <Button tone="accent" onClick={download.downloadAgain}>
              Попробовать снова
            </Button>
          )}
          {isReady && (
            <Button tone="accent" onClick={download.install}>
              Перезапустить сейчас
            </Button>
          )}
        </>
      }
    >
      <div className="update-download">
        {phase === "downloading" && <Downloading download={download} offer={offer} />}
        {phase === "verifying" && (
          <>
            <Headline icon="loaderCircle">Проверяем скачанный файл…</Headline>
            <ProgressBar label="Скачано" value={1} />
          </>
        )}
        {phase === "installing" && (
          <>
            <Headline icon="loaderCircle">Устанавливаем обновление…</Headline>
            <p>
              Сейчас приложение закроется и установит новую версию. Обычно это занимает одну–две минуты —
              потом оно откроется само. Ничего нажимать не нужно.
            </p>
            <p className="note">Если вдруг не открылось — запустите Korvan как обычно.</p>
          </>
        )}
        {phase === "done" && isWin && (
          <>
            <Headline icon="check">{labelOf(arrived) || "Обновление"} скачано и проверено.</Headline>
            <p>
              Нажмите «Перезапустить сейчас» — приложение закроется, поставит обновление (обычно одну–две
              минуты) и откроется само.
              {arrived?.sha256 && " Или просто закройте его: обновление поставится тихо, без вопросов."}
            </p>
          </>
        )}
        {phase === "done" && !isWin && (
          <>
            <Headline icon="check">
              {labelOf(arrived) || "Обновление"} скачано в папку загрузок и проверено.
            </Headline>
            <p>
              На Linux приложение не может установить себя само. Нажмите «Скопировать команду установки»,
              вставьте её в терминал и нажмите Enter — спросит пароль.
            </p>
            <UpdateLinuxInstallActions onNeedRedownload={download.downloadAgain} />
          </>
        )}
        {error && <ErrorLine>{error}</ErrorLine>}
      </div>
    </ModalFrame>
  );
}

/**
 * Mounted only during the "downloading" phase, so its clock starts with that phase and has no part
 * in the others.
 */
function Downloading({ download, offer }: { download: Download; offer: OfferedBuild }) {
  const { progress, startedAt, lastProgressAt, speed } = download;
  const [now, setNow] = useState(Date.now);
  // The tick is what moves the elapsed time and brings up the slow-server remark: when progress
  // stalls, no new data would cause a render.
  useEvery(1000, () => setNow(Date.now()));
  // Rounded and held within 0 to 100, with missing progress taken as 0: 41.6 gives 42, and 103
  // gives 100. The bar takes a fraction, hence 42 / 100 = 0.42 below.
  const percent = Math.min(100, Math.max(0, Math.round(progress?.percent ?? 0)));
  const total = formatDownloadSize(progress?.total);
  // Parts that are unknown come out falsy and are filtered before joining, so no stray separators
  // appear. Without a total the whole size part is left out. With the last progress at 10000 and
  // `now` at 15000 the difference is exactly 5000, which already counts as slow.
  const facts = [
    `${percent} %`,
    total && `${formatDownloadSize(progress?.received) || "0 МБ"} из ${total}`,
    formatTransferSpeed(speed),
    now - lastProgressAt >= SLOW_MS && "сервер отвечает не сразу",
  ];
  return (
    <>
      <Headline icon="loaderCircle">Скачиваем {labelOf(offer) || "обновление"}…</Headline>
      <ProgressBar label="Скачано" value={percent / 100} isMarked />
      <p className="tabular">{facts.filter(Boolean).join(" · ")}</p>
      <p className="note tabular">
        <span className="orbit" />
        {formatElapsed(now - startedAt)} прошло с начала скачивания
      </p>
    </>
  );
}

/**
 * The check mark stands still while the loader spins. The status role lets screen readers announce
 * each new phase.
 */
function Headline({ icon, children }: { icon: "loaderCircle" | "check"; children: ReactNode }) {
  return (
    <p role="status">
      <Icon name={icon} size={16} className={icon === "check" ? undefined : "spin"} />
      <span>{children}</span>
    </p>
  );
}

/**
 * Takes null as well, since `arrived` may not be there yet; callers put a general word in place of
 * an empty label.
 */
const labelOf = (build: OfferedBuild | null) => formatUpdateVersion(build?.version, build?.build);
