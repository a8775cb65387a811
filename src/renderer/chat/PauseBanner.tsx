/*
 * Lists the planned chapters and waits for the user to go on or cancel. If goesOn is set, a timer
 * counts down and resumes by itself, and onResume is told which of the two it was. The focus is
 * taken on opening and given back on closing, unless the user is typing or has moved it elsewhere.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import type { Pause } from "./dialogState.ts";

type Props = {
  pause: Pause;
  onResume: (occasion: { byItself: boolean }) => void;
  onCancel: () => void;
};

const COUNTDOWN_S = 5;

/** Asks whether to go on with an answer that has many chapters. After a few seconds it goes on by itself. */
export function PauseBanner({ pause: { chapters, goesOn }, onResume, onCancel }: Props) {
  const [seconds, setSeconds] = useState(COUNTDOWN_S);
  useEffect(() => {
    // Without this the count stays at 5, so zero is never reached and only the buttons decide.
    if (!goesOn) return;
    const timer = setInterval(() => setSeconds((old) => old - 1), 1000);
    return () => clearInterval(timer);
  }, [goesOn]);

  // Calls the newest onResume without making it a dependency, so a new callback from the parent
  // does not run the effect again.
  const resumeByItself = useEffectEvent(() => onResume({ byItself: true }));
  useEffect(() => {
    // The timer goes on below zero while the banner stays, so only the exact 0 resumes, and that
    // comes once. The label shows 1 at the least.
    if (seconds === 0) resumeByItself();
  }, [seconds]);

  // Read during the first render, before the button's autoFocus moves the focus.
  const [focusedBefore] = useState(() => document.activeElement);
  // Whoever is writing somewhere else goes on writing.
  const takesFocus = !focusedBefore?.matches("input, textarea:read-write");
  const banner = useRef<HTMLElement>(null);
  useLayoutEffect(
    () => () => {
      // A layout cleanup runs while the buttons are still in the page. A plain effect's cleanup
      // would come after their removal, when the focus is already lost.
      const hasFocus = banner.current?.contains(document.activeElement);
      if (hasFocus && focusedBefore instanceof HTMLElement) focusedBefore.focus();
    },
    [focusedBefore],
  );
  return (
    <section ref={banner} className="pause-banner" aria-label="Готовим ответ по подзадачам">
      <h3>Готовим ответ по подзадачам</h3>
      <ol>
        {chapters.map((chapter, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a chapter has nothing but its place
          <li key={index}>
            {index + 1}. {titleOf(chapter) || `Глава ${index + 1}`}
          </li>
        ))}
      </ol>
      <div className="row">
        <Button tone="accent" autoFocus={takesFocus} onClick={() => onResume({ byItself: false })}>
          Генерировать
        </Button>
        <Button onClick={onCancel}>Отмена</Button>
        {goesOn && <span className="note tabular">автопродолжение: {Math.max(1, seconds)}с</span>}
      </div>
    </section>
  );
}

function titleOf(chapter: unknown) {
  const hasTitle = typeof chapter === "object" && chapter !== null && "title" in chapter;
  return hasTitle && typeof chapter.title === "string" ? chapter.title : "";
}
