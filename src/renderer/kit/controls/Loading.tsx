import { RowShape } from "../rows/RowShape.tsx";
import "./ListState.css";

type Props = { rows?: number; rowHeight?: number; label?: string };

/** The first load of a list: the shapes of its rows, just where they will stand. */
export function Loading({ rows = 3, rowHeight = 44, label = "Загрузка…" }: Props) {
  return (
    <div className="loading" role="status">
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row has nothing but its place
        <div key={row} style={{ height: rowHeight }}>
          {row === 0 ? <span className="note">{label}</span> : <RowShape index={row} />}
        </div>
      ))}
    </div>
  );
}
