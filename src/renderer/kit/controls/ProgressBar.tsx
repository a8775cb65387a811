import "./ProgressBar.css";

type Props = {
  label: string;
  /** From 0 to 1; null while nobody knows how much is left. */
  value: number | null;
};

/** With `isMarked` a point stands at the front of what is done, so that even slow work is seen to stand somewhere. */
export function ProgressBar({ isMarked = false, ...props }: Props & { isMarked?: boolean }) {
  return <Bar {...props} className={isMarked ? "progress marked" : "progress"} />;
}

/** Work on a row, drawn along its foot; the row has to be positioned. */
export function Thread({ tone = "accent", ...props }: Props & { tone?: "accent" | "warning" }) {
  return <Bar {...props} className={`progress thread ${tone}`} />;
}

function Bar({ label, value, className }: Props & { className: string }) {
  return (
    <div
      className={value === null ? `${className} running` : className}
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
