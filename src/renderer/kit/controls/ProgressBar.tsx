import "./ProgressBar.css";

/** `value` from 0 to 1; null while nobody knows how much is left. */
export function ProgressBar({ label, value }: { label: string; value: number | null }) {
  return (
    <div
      className={value === null ? "progress running" : "progress"}
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value === null ? undefined : Math.round(value * 100)}
    >
      <span style={value === null ? undefined : { width: `${value * 100}%` }} />
    </div>
  );
}
