import type { ReactNode } from "react";
import type { SyncedRow } from "../../../domain/repositories/syncedRows.ts";
import { Button } from "../controls/Button.tsx";
import { Loading } from "../controls/Loading.tsx";
import { Icon } from "../Icon.tsx";
import { RowCommands } from "./RowCommands.tsx";
import { Rows } from "./Rows.tsx";
import "./EntryRows.css";

type Entry = Pick<SyncedRow, "id" | "sync_state">;

type Props<Row> = {
  label: string;
  rows: Row[];
  /** What was searched for. */
  query: string;
  /** The name, and a line about it. */
  describe: (row: Row) => { name: string; about: string | null; state?: ReactNode };
  /** What the signs of rows say that the server does not know yet. */
  waiting: { push: string; delete: string };
  /** Names the button that deletes a row. */
  deleteLabel: (name: string) => string;
  onOpen: (row: Row) => void;
  onDelete: (row: Row) => void;
};

const ROW_HEIGHT = 52;
/** More than the widest row shows, and about as much as a tip does. */
const SHOWN_LENGTH = 1000;

/** Things of a group that have a name and a text: a click opens one, the command at its end deletes it. */
export function EntryRows<Row extends Entry>(props: Props<Row>) {
  const { label, rows, query, describe, waiting, deleteLabel, onOpen, onDelete } = props;
  return (
    <Rows
      className="entries"
      label={label}
      rows={rows}
      query={query}
      keyOf={({ id }) => id}
      rowHeight={ROW_HEIGHT}
      classOf={({ sync_state }) => (sync_state === "pending_delete" ? "leaving" : undefined)}
      opener={(row) => ({ onClick: () => onOpen(row) })}
      end={(row) => {
        const { name, state } = describe(row);
        return (
          <>
            {row.sync_state !== "pending_delete" && (
              <RowCommands>
                <Button
                  tone="ghost-danger"
                  small
                  aria-label={deleteLabel(name)}
                  onClick={() => onDelete(row)}
                >
                  Удалить
                </Button>
              </RowCommands>
            )}
            {row.sync_state === "pending_push" && <Sign icon="hourglass" text={waiting.push} />}
            {row.sync_state === "pending_delete" && <Sign icon="trash2" text={waiting.delete} />}
            {state}
          </>
        );
      }}
    >
      {(row) => {
        const { name, about } = describe(row);
        return (
          <>
            <b className="ellipsis">{name}</b>
            {about && <span className="note ellipsis">{about.slice(0, SHOWN_LENGTH)}</span>}
          </>
        );
      }}
    </Rows>
  );
}

function Sign({ icon, text }: { icon: "hourglass" | "trash2"; text: string }) {
  return (
    <span role="img" aria-label={text} title={text}>
      <Icon name={icon} size={14} />
    </span>
  );
}

export function EntriesToCome() {
  return (
    <div className="entries-to-come">
      <Loading rows={6} rowHeight={ROW_HEIGHT} />
    </div>
  );
}
