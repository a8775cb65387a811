/*
 * Lets the user choose how often to sync, start a sync by hand and look at its status and journal.
 * Everything shown comes from one `snapshot`, which is loaded on mount, changed at once when an
 * interval is chosen and replaced by the answer of a manual sync. Failures of loading go to
 * `loadError` and the section's frame; the outcome of an action goes to `notice`.
 */
import { useCallback, useEffect, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import type { SyncSnapshot } from "../../main-domain/syncCommands.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Chip, ChipChoice } from "../kit/controls/Chip.tsx";
import { useNotice } from "../kit/hooks/useNotice.ts";
import { SettingsNotice, SettingsSection } from "../kit/SettingsSection.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { describeSyncCycle } from "./describeSyncCycle.ts";
import { SyncLog } from "./SyncLog.tsx";
import { SyncStatus } from "./SyncStatus.tsx";

/**
 * 0 seconds means off. The seconds also decide which chip is marked: 600 marks "10 минут", and an
 * interval that isn't listed marks none.
 */
const SYNC_INTERVAL_OPTIONS = [
  { label: "1 минута", seconds: 60 },
  { label: "5 минут", seconds: 300 },
  { label: "10 минут", seconds: 600 },
  { label: "15 минут", seconds: 900 },
  { label: "30 минут", seconds: 1800 },
  { label: "Выключено", seconds: 0 },
];

export function SyncSettingsSection() {
  // Null until the first load succeeds, and the section counts as loading for that long.
  const [snapshot, setSnapshot] = useState<SyncSnapshot | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  const [notice, setNotice] = useNotice();
  const [isRunning, setIsRunning] = useState(false);
  const [isLogShown, setIsLogShown] = useState(false);

  // Without dependencies the function stays the same, so the effect below loads on mount and not
  // after every render.
  const load = useCallback(async () => {
    try {
      setSnapshot(await callDomain("sync.settingsGet", {}));
      setLoadError(null);
    } catch (error) {
      // The old snapshot stays, so a failed reload doesn't discard what was loaded before.
      setLoadError(errorMessage(error));
    }
  }, []);
  useEffect(() => {
    load();
  }, [load]);

  async function chooseInterval({ label, seconds }: (typeof SYNC_INTERVAL_OPTIONS)[number]) {
    // Marks the chip before the answer comes; without a snapshot there is nothing to change.
    setSnapshot((old) => old && { ...old, intervalSec: seconds });
    try {
      await callDomain("sync.intervalSet", { intervalSec: seconds });
      setNotice(seconds === 0 ? "Периодическая синхронизация выключена" : `Интервал: ${label}`);
    } catch (error) {
      setNotice(`Не удалось сохранить интервал: ${errorMessage(error)}`);
      // The chip was moved ahead of the save, so the interval really in force has to be read back.
      load();
    }
  }

  async function syncNow() {
    setIsRunning(true);
    try {
      // The answer is a whole snapshot with `result` added. They are parted here: the rest
      // refreshes the status and the journal, `result` serves only the notice.
      const { result, ...fresh } = await callDomain("sync.now", {});
      setSnapshot(fresh);
      // A cycle can fail or be skipped without a rejection; `describeSyncCycle` words those cases,
      // and the catch covers the call itself.
      setNotice(describeSyncCycle(result));
    } catch (error) {
      setNotice(`Ошибка: ${errorMessage(error)}`);
    }
    setIsRunning(false);
  }

  return (
    <SettingsSection
      label="Синхронизация"
      error={loadError && `Синхронизация: ${loadError}`}
      reload={load}
      loading={!snapshot}
    >
      {snapshot && (
        <>
          <p className="note">Как часто приложение проверяет новые данные с сервера, пока открыто.</p>
          <ChipChoice label="Как часто проверять новые данные">
            {SYNC_INTERVAL_OPTIONS.map((option) => (
              <Chip
                key={option.seconds}
                selected={option.seconds === snapshot.intervalSec}
                onClick={() => chooseInterval(option)}
              >
                {option.label}
              </Chip>
            ))}
          </ChipChoice>
          <p className="note">
            Рекомендуется 10 минут — данные открытых групп остаются актуальными. Дополнительно синхронизация
            идёт при фокусе окна (не чаще раза в 5 минут).
          </p>
          <div>
            <Button icon="refreshCw" busy={isRunning} busyLabel="Синхронизируем…" onClick={syncNow}>
              Синхронизировать сейчас
            </Button>
          </div>
          <SyncStatus snapshot={snapshot} />
          <div className="settings-quiet">
            <Button
              tone="ghost"
              icon="history"
              aria-expanded={isLogShown}
              onClick={() => setIsLogShown(!isLogShown)}
            >
              {isLogShown ? "Скрыть журнал" : "Показать журнал"}
            </Button>
          </div>
          {isLogShown && <SyncLog log={snapshot.log} />}
          {notice && <SettingsNotice>{notice}</SettingsNotice>}
        </>
      )}
    </SettingsSection>
  );
}
