/*
 * A bare marker with a tooltip; whoever renders it decides when.
 */
import "./LiveDot.css";

export function LiveDot() {
  return <span className="live-dot" title="Идёт сейчас" />;
}
