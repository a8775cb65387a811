/*
 * Lists the rows of `mydocs.list`, kept current through the "docs-updated" channel and a refresh
 * button. Rows come in two sorts: those of kind "opened" are opened as files by their server id,
 * the others as documents by their local id. `whyClosed` decides first whether a row can be
 * clicked, and `open` then picks the way. The texts of a row come from the two tables at the end
 * and from `factsAbout`.
 */
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { Icon } from "../kit/Icon.tsx";
import { ListTools } from "../kit/ListTools.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { EntriesToCome } from "../kit/rows/EntryRows.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { formatFileSize, formatUtc3DateTime } from "../lib/format.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar, type SectionWays } from "../nav/SectionNavBar.tsx";
import { useFileOpener } from "./useFileOpener.ts";
import "./MyDocumentsScreen.css";

/**
 * Taken from the answer of the call, so it follows the bridge's types. `kind` tells the variants
 * apart: checking it gives access to `filesize` on one side, and to `state` and `localId` on the
 * other.
 */
type MyDocument = Answer<"mydocs.list">["rows"][number];

type Props = SectionWays & {
  activeGroup: string | null;
  onBack: () => void;
  /** Gets the local id. */
  onOpenDocument: (id: number) => void;
};

/**
 * Stands outside the component, so `useLiveData` gets the same function on every render.
 */
const readRows = async () => (await callDomain("mydocs.list")).rows;

/** What was sent to the group or opened from it on this computer. */
export function MyDocumentsScreen({ activeGroup, onBack, onOpenDocument, ...ways }: Props) {
  const documents = useLiveData(readRows, "docs-updated");
  // Wrapping the reload gives the button its busy state.
  const refresh = useSubmit(documents.reload);
  const opener = useFileOpener();

  function open(document: MyDocument) {
    // The result is not awaited; a failure shows through `opener.error` above the list.
    if (document.kind === "opened") opener.open(document.serverId);
    else if (document.localId !== null) onOpenDocument(document.localId);
  }

  return (
    <div className="screen listing">
      <ScreenHeader title="Мои документы" backLabel="Назад" onBack={onBack}>
        <SectionNavBar {...ways} addressGroup={activeGroup} />
      </ScreenHeader>
      <ListTools error={opener.error}>
        <span className="my-documents-about note">Созданные и открытые на этом компьютере</span>
        <Button icon="refreshCw" busy={refresh.isBusy} busyLabel="Обновляем…" onClick={refresh.submit}>
          Обновить
        </Button>
      </ListTools>
      <LoadState
        {...documents}
        loading={<EntriesToCome />}
        empty={
          <EmptyState icon="fileClock">
            <b>Пока пусто</b>
            <br />
            Здесь появятся документы, созданные или открытые на этом компьютере
          </EmptyState>
        }
      >
        {(rows) => (
          <Rows
            className="entries my-documents"
            label="Мои документы"
            rows={rows}
            keyOf={({ key }) => key}
            rowHeight={52}
            opener={(document) => {
              const obstacle = whyClosed(document);
              // A closed row gets no `onClick`, and its title gives the reason instead of the
              // name.
              if (obstacle) return { "aria-disabled": true, title: obstacle };
              return { title: document.title, onClick: () => open(document) };
            }}
            end={({ serverId }) =>
              opener.openingId !== null &&
              opener.openingId === serverId && <span className="note">Открываем…</span>
            }
          >
            {(document) => {
              // A new kind needs its entry in `MyDocumentKinds`, or there is nothing to unpack
              // here.
              const { icon, label } = MyDocumentKinds[document.kind];
              return (
                <>
                  <b className="ellipsis">{document.title}</b>
                  <span className="note tabular ellipsis">
                    <Icon name={icon} size={12} /> {[label, ...factsAbout(document)].join(" · ")}
                  </span>
                </>
              );
            }}
          </Rows>
        )}
      </LoadState>
    </div>
  );
}

/**
 * Declared below the component, which works because it is read while rendering, after the module
 * has run. `as const` keeps the icon names literal, as `Icon` needs more than a plain string.
 */
const MyDocumentKinds = {
  scan: { icon: "image", label: "скан" },
  uploaded: { icon: "file", label: "загружен" },
  opened: { icon: "fileClock", label: "открыт" },
} as const;

const UPLOAD_STATES = {
  pending: "ждёт отправки",
  uploading: "отправляется…",
  failed: "не отправлен",
  uploaded: "",
};

/** Null for a document that can be opened. */
function whyClosed(document: MyDocument) {
  if (document.kind === "opened") return null;
  // Being sent is not enough: without a `localId` there is nothing to hand to `onOpenDocument`.
  // Such a row gets the last message below.
  if (document.state === "uploaded" && document.localId !== null) return null;
  return UPLOAD_STATES[document.state] || "Документ удалён или ещё не появился в списке группы";
}

/**
 * Facts that do not apply come out falsy and are filtered at the end, so no empty place is left
 * between the dots. A scan of 3 pages waiting to be sent gives "3 стр.", "ждёт отправки" and its
 * date; with 0 pages the first is dropped.
 */
function factsAbout(document: MyDocument) {
  const facts =
    document.kind === "opened"
      ? [formatFileSize(document.filesize)]
      : [
          document.kind === "scan" && document.pages > 0 && `${document.pages} стр.`,
          UPLOAD_STATES[document.state],
        ];
  return [...facts, formatUtc3DateTime(document.ts)].filter(Boolean);
}
