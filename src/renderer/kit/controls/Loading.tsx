import "./ListState.css";

/** The first load of a list: quiet lines just where its rows will stand. */
export function Loading({ rows = 3, rowHeight = 44 }: { rows?: number; rowHeight?: number }) {
  return (
    <div className="loading" role="status">
      <span className="note">Загрузка…</span>
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines are all alike
        <span key={row} className="loading-row" style={{ height: rowHeight }} />
      ))}
    </div>
  );
}
