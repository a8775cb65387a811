import { RowShape } from "../rows/RowShape.tsx";
import "./ListState.css";

/** The first load of a list: the shapes of its rows, just where they will stand. */
export function Loading({ rows = 3, rowHeight = 44 }: { rows?: number; rowHeight?: number }) {
  return (
    <div className="loading" role="status">
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row has nothing but its place
        <div key={row} style={{ height: rowHeight }}>
          {row === 0 ? <span className="note">Загрузка…</span> : <RowShape index={row} />}
        </div>
      ))}
    </div>
  );
}
