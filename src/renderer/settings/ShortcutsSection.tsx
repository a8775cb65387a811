/*
 * Shows which shortcuts exist and whether autostart is on, each with a button that turns it round.
 * The status comes from `useLiveData`; a press sends a request, and `run` follows it to the end:
 * busy row, message, then a reload that brings the new state into the rows. All rows share one
 * `running` and one `message`, so the text under the list tells of the last finished action only.
 */
import { useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import type { ShortcutsResult } from "../../main-domain/sinks.ts";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { ShortcutRow } from "./ShortcutRow.tsx";
import "./ShortcutsSection.css";

type Place = "desktop" | "menu" | "taskbar";

const SHORTCUT_WORDS = { on: "Создан", off: "Нет", turnOn: "Создать", turnOff: "Убрать" };
const PIN_WORDS = { on: "Закреплено", off: "Нет", turnOn: "Закрепить", turnOff: "Открепить" };
const AUTOSTART_WORDS = { on: "Включено", off: "Выключено", turnOn: "Включить", turnOff: "Выключить" };

const SHORTCUT_DONE = { create: "Ярлык создан", remove: "Ярлык убран" };
const PIN_DONE = { create: "Закреплено в панели задач", remove: "Откреплено от панели задач" };

/**
 * Kept outside the component so that it is the same function on every render.
 */
const readStatus = () => callDomain("shortcuts.status", {});

export function ShortcutsSection() {
  const { data: status, reload } = useLiveData(readStatus);
  const [running, setRunning] = useState<Place | "autostart" | null>(null);
  const [message, setMessage] = useState<string | null>(null);
  // Leaves the section out while there is no status yet, and also where the answer has no labels
  // for the shortcuts.
  if (!status?.labels) return null;
  const { desktop, menu, labels, taskbar, autostart } = status;

  // Gets a request that is already under way, since the caller evaluates the call as an argument.
  // A request can fail in two ways, by an answer without `ok` or by a rejection, and both end as a
  // message.
  async function run(subject: Place | "autostart", answer: Promise<ShortcutsResult>, done: string) {
    setRunning(subject);
    setMessage(null);
    try {
      const { ok, error } = await answer;
      setMessage(ok ? done : error || "Не получилось");
    } catch (error) {
      setMessage(errorMessage(error));
    }
    // Until then the button would still offer what has just been done.
    await reload();
    // Reached after a failed request too, because the catch above has turned it into a message.
    setRunning(null);
  }

  function place(name: Place, exists: boolean) {
    // The opposite of the present state, and also the key of the closing words: a pinned taskbar
    // gives "remove" and so "Откреплено от панели задач".
    const action = exists ? "remove" : "create";
    const done = name === "taskbar" ? PIN_DONE : SHORTCUT_DONE;
    return {
      isOn: exists,
      isRunning: running === name,
      onToggle: () => run(name, callDomain("shortcuts.set", { place: name, action }), done[action]),
    };
  }

  function switchAutostart(enabled: boolean) {
    const done = enabled ? "Программа будет запускаться при включении компьютера" : "Автозапуск выключен";
    run("autostart", callDomain("shortcuts.autostart", { enabled }), done);
  }

  return (
    <SettingsSection label="Ярлыки">
      <ul>
        <ShortcutRow label={labels.desktop} words={SHORTCUT_WORDS} {...place("desktop", !!desktop?.exists)} />
        <ShortcutRow label={labels.menu} words={SHORTCUT_WORDS} {...place("menu", !!menu?.exists)} />
        {taskbar?.supported ? (
          <ShortcutRow label="В панели задач" words={PIN_WORDS} {...place("taskbar", !!taskbar.pinned)} />
        ) : (
          <li className="shortcut">
            <span>В панели задач</span>
            <span className="shortcut-hint note">{taskbar?.hint || "Закрепите значок вручную"}</span>
          </li>
        )}
        {autostart?.supported && (
          <ShortcutRow
            label="Запускать при включении компьютера"
            words={AUTOSTART_WORDS}
            isOn={autostart.enabled}
            isRunning={running === "autostart"}
            onToggle={() => switchAutostart(!autostart.enabled)}
          />
        )}
      </ul>
      {message && (
        <p className="note" role="status">
          {message}
        </p>
      )}
    </SettingsSection>
  );
}
