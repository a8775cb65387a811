/*
 * Shows the running build, the outcome of the last check and the choice of update mode. Two
 * sources feed it: the shared update state, and `heard`, which holds what a check or an event has
 * reported since this section was mounted. Checking and choosing a mode both call the domain and
 * then reload the shared state. A found build leads to the download modal, other outcomes to a
 * line of text.
 */
import { useRef, useState } from "react";
import { formatUpdateVersion } from "../../domain/utils/appVersions.ts";
import type { UpdateCheckResult } from "../../domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { failureText } from "../../domain/utils/humanizeError.ts";
import type { UpdateState } from "../../main-domain/updateCommands.ts";
import { bringIntoSight } from "../kit/bringIntoSight.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { Package } from "../kit/controls/Package.tsx";
import { RadioCards } from "../kit/controls/RadioCards.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { formatRuDateTime } from "../lib/format.ts";
import { UpdateDownloadModal } from "./UpdateDownloadModal.tsx";
import { useUpdateEvents } from "./useUpdateEvents.ts";
import { reloadUpdates, useUpdates } from "./useUpdates.ts";

/**
 * Partial because results are also put together here by hand, for instance a status and an error
 * alone.
 */
type Result = Partial<UpdateCheckResult>;

/**
 * `as const` keeps the values as the literals "auto" and "notify" instead of plain strings. Only
 * the hint of "auto" differs by platform.
 */
const modesFor = (isWin: boolean) =>
  [
    {
      value: "auto",
      label: "Обновлять автоматически",
      hint: isWin
        ? "Скачивать в фоне и ставить при перезапуске — без вопросов"
        : "Скачивать в фоне; установку подтверждаете вы",
    },
    {
      value: "notify",
      label: "Только сообщать",
      hint: "Показывать баннер «Доступна версия» — скачивание по кнопке",
    },
  ] as const;

/** Which build runs, whether there is a newer one, and how it comes. */
export function UpdateSettingsSection() {
  const state = useUpdates();
  /** Null hides what the last check has found; until something is heard here, that stands in the state. */
  const [heard, setHeard] = useState<Result | null>();
  const [isChecking, setIsChecking] = useState(false);
  const [isDownloadOpen, setIsDownloadOpen] = useState(false);
  // The block that holds the check's answer, kept so that it can be scrolled to.
  const answer = useRef<HTMLDivElement>(null);

  // Events update the answer even when the check was not started from this section. The
  // "available" event has a shape of its own, so its `build_number` is renamed, with null for a
  // missing one.
  useUpdateEvents(({ kind, payload }) => {
    if (kind === "check-result") {
      setHeard(payload);
    } else if (kind === "available") {
      const { version, build_number = null } = payload.manifest;
      setHeard({ status: "available", version, buildNumber: build_number });
    }
  });

  async function chooseMode(mode: UpdateState["mode"]) {
    // After a failure the old choice is still shown.
    await callDomain("updates.setMode", { mode }).catch(() => {});
    // The cards show `state.mode` and not the click itself, so a new choice becomes visible
    // through this reload.
    await reloadUpdates();
  }

  async function check() {
    // Null and not undefined: undefined would bring the stored offer back on screen while the
    // check is running.
    setHeard(null);
    setIsChecking(true);
    try {
      // An empty answer is treated as "no-data", so the user still gets a reply.
      setHeard((await callDomain("updates.checkNow")) ?? { status: "no-data" });
    } catch (error) {
      setHeard({ status: "error", error: errorMessage(error) });
    }
    setIsChecking(false);
    await reloadUpdates();
    // Comes last, after the answer has been set and the state reloaded. The ref is empty when the
    // block is not drawn, as with a replaced build.
    bringIntoSight(answer.current);
  }

  if (!state?.currentVersion) return null;
  const isWin = state.platform === "win32";
  const running = formatUpdateVersion(state.currentVersion, state.currentBuild);
  const { offer } = state;
  // Gives the stored offer the shape of a check result, so that both are drawn by the same code.
  const known: Result | null = offer && {
    status: "available",
    version: offer.version,
    buildNumber: offer.build,
  };
  // The comparison with undefined matters. Before anything is heard the stored offer shows; after
  // the user hides it `heard` is null, and `??` would bring the offer straight back.
  const result = heard === undefined ? known : heard;

  // A replaced build leaves only a restart to do, so it hides both the answer and the download
  // modal. The downgrade warning goes once a build has been downloaded. The modal takes its build
  // from `result`, the same value that the offer above shows.
  return (
    <SettingsSection label="Обновления">
      <p className="running-version">
        Версия: <Badge>{running}</Badge>
      </p>
      {state.downgradedFrom && !state.downloaded?.version && (
        <Notice tone="warning">
          Похоже, установлена более старая версия: раньше у вас была сборка {state.downgradedFrom}. Проверьте
          обновления и установите их — старые файлы установки лучше удалить.
        </Notice>
      )}
      {state.isReplaced && <Notice>Новая сборка уже установлена — перезапустите приложение.</Notice>}
      {result && !state.isReplaced && (
        <div ref={answer} className="settings-answer">
          {result.status === "available" ? (
            <Package
              icon="arrowDown"
              title={`Доступна ${formatUpdateVersion(result.version, result.buildNumber)}`}
              note={`У вас ${running}`}
            >
              <Button tone="accent" onClick={() => setIsDownloadOpen(true)}>
                Обновить
              </Button>
              <IconButton icon="x" label="Скрыть" onClick={() => setHeard(null)} />
            </Package>
          ) : (
            <CheckOutcome result={result} running={running} />
          )}
        </div>
      )}
      <RadioCards
        label="Как обновлять"
        stacked
        options={modesFor(isWin)}
        value={state.mode}
        onChange={chooseMode}
      />
      <div className="row">
        <Button icon="refreshCw" busy={isChecking} busyLabel="Проверяем…" onClick={check}>
          Проверить сейчас
        </Button>
        {state.lastCheckAt && (
          <span className="note tabular">
            Последняя проверка: {formatRuDateTime(state.lastCheckAt).replace(",", "")}
          </span>
        )}
      </div>
      {isDownloadOpen && !state.isReplaced && (
        <UpdateDownloadModal
          isWin={isWin}
          manifest={{ version: result?.version ?? null, buildNumber: result?.buildNumber }}
          onClose={() => setIsDownloadOpen(false)}
        />
      )}
    </SettingsSection>
  );
}

/**
 * Handles the outcomes other than "available", which the caller draws itself.
 */
function CheckOutcome({ result, running }: { result: Result; running: string }) {
  if (result.status === "up-to-date") {
    return (
      <p role="status">
        <Badge tone="success">✓ У вас последняя версия {running}</Badge>
      </p>
    );
  }
  // `failureText` is given an Error, so the plain message is wrapped in one. An error without a
  // message gets a general sentence, and a status not named here gives `false`, which draws
  // nothing.
  const text =
    result.status === "error"
      ? result.error
        ? failureText(new Error(result.error))
        : "Не удалось проверить обновления"
      : result.status === "no-data" && "Обновления пока не публикуются";
  return (
    text && (
      <p className="note" role="status">
        {text}
      </p>
    )
  );
}
