import { useEffect, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";

type Place = "desktop" | "menu" | "taskbar";
type Row = { place: Place; label: string; isChosen: boolean };

const ANSWERED_KEY = "korvan_shortcut_offer_v1";

/** Proposes once on every computer to create the shortcuts that are missing. */
export function ShortcutOfferModal() {
  const [rows, setRows] = useState<Row[] | null>(null);
  const [hint, setHint] = useState<string | undefined>();
  const [isCreating, setIsCreating] = useState(false);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    // A store that cannot be read could not keep the answer either: the question would come at every start.
    if (readLocalValue(ANSWERED_KEY) !== null) return;
    let isGone = false;
    callDomain("shortcuts.status", {}).then(
      (status) => {
        const missing = offerRows(status);
        if (isGone || !missing) return;
        if (!missing.some(({ isChosen }) => isChosen)) return writeLocalValue(ANSWERED_KEY, "1");
        setRows(missing);
        if (!status.taskbar?.supported) setHint(status.taskbar?.hint);
      },
      () => {}, // The next hub asks again.
    );
    return () => {
      isGone = true;
    };
  }, []);

  if (!rows) return null;

  function closeForGood() {
    writeLocalValue(ANSWERED_KEY, "1");
    setRows(null);
  }

  async function create(places: Place[]) {
    setIsCreating(true);
    setError(null);
    try {
      for (const place of places) {
        const { ok, error } = await callDomain("shortcuts.set", { place, action: "create" });
        // Many desktops let no program pin itself; the shortcuts are what counts.
        if (!ok && place !== "taskbar") throw new Error(error || "Не получилось создать ярлык");
      }
      closeForGood();
    } catch (error) {
      setError(errorMessage(error));
    }
    setIsCreating(false);
  }

  return (
    <ModalFrame
      title="Закрепить приложение"
      onClose={closeForGood}
      closeOnEscape={false}
      busy={isCreating}
      actions={
        <>
          <Button disabled={isCreating} onClick={closeForGood}>
            Не сейчас
          </Button>
          <Button
            tone="accent"
            busy={isCreating}
            busyLabel="Секунду…"
            onClick={() => create(rows.filter(({ isChosen }) => isChosen).map(({ place }) => place))}
          >
            Закрепить
          </Button>
        </>
      }
    >
      <p>
        Чтобы запускать Korvan одним щелчком. Можно отметить не всё — остальное всегда доступно в настройках,
        раздел «Ярлыки».
      </p>
      <div>
        {rows.map((row) => (
          <Checkbox
            key={row.place}
            checked={row.isChosen}
            disabled={isCreating}
            onChange={(isChosen) =>
              setRows(rows.map((other) => (other === row ? { ...row, isChosen } : other)))
            }
          >
            {row.label}
          </Checkbox>
        ))}
      </div>
      {hint && <p className="note">{hint}</p>}
      {error && <ErrorLine>{error}</ErrorLine>}
    </ModalFrame>
  );
}

/** What is missing is chosen beforehand. Null where the application cannot create shortcuts. */
function offerRows({ labels, desktop, menu, taskbar }: Answer<"shortcuts.status">): Row[] | null {
  if (!labels) return null;
  const rows: Row[] = [{ place: "desktop", label: labels.desktop, isChosen: !desktop?.exists }];
  // A second entry beside that of the package would stay when the package is removed.
  if (!menu?.isInstalled) rows.push({ place: "menu", label: labels.menu, isChosen: !menu?.exists });
  if (taskbar?.supported) rows.push({ place: "taskbar", label: "В панели задач", isChosen: !taskbar.pinned });
  return rows;
}
