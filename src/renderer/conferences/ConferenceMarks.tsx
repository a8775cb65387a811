/*
 * Draws a row of small icons with texts; the icon is also the React key, so the marks of one row
 * need different icons.
 */
import { Icon, type IconName } from "../kit/Icon.tsx";
import "./ConferenceMarks.css";

type Mark = { icon: IconName; text: string; title?: string };

/** Short facts beside each other, each with its sign. */
export function ConferenceMarks({ marks }: { marks: Mark[] }) {
  return (
    <span className="conference-marks">
      {marks.map(({ icon, text, title }) => (
        <span key={icon} title={title}>
          <Icon name={icon} size={12} />
          {text}
        </span>
      ))}
    </span>
  );
}
