/**
 * Draws an icon as an SVG from one path or several, hidden from screen readers.
 */
type Props = { d: string | readonly string[]; size?: number; filled?: boolean; className?: string };

/** An outline on a 24-unit grid in the colour of the text. */
export function HubIcon({ d, size = 15, filled = false, className }: Props) {
  // Each path's text is also its React key, so a list must not hold the same path twice.
  const paths = typeof d === "string" ? [d] : d;
  return (
    <svg
      className={className}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill={filled ? "currentColor" : "none"}
      stroke="currentColor"
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {paths.map((path) => (
        <path key={path} d={path} />
      ))}
    </svg>
  );
}
