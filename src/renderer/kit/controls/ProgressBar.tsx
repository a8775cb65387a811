import "./ProgressBar.css";

type Props = {
  label: string;
  /** From 0 to 1; null while nobody knows how much is left. */
  value: number | null;
};

export function ProgressBar(props: Props) {
  return <Bar {...props} className="progress" />;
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
