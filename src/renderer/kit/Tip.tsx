import { cloneElement, type ReactElement, useEffect, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import "./Tip.css";

type Props = {
  text: string;
  /** Puts the bubble above the control while there is room. */
  above?: boolean;
  /** Shows the tip also while the control is disabled. */
  onDisabled?: boolean;
  /** One control. */
  children: ReactElement<{ disabled?: boolean; "aria-describedby"?: string }>;
};

const REST_MS = 400;

/** Explains a control in a bubble once the pointer, or the keyboard's focus, has rested on it. */
export function Tip({ text, above = false, onDisabled = false, children }: Props) {
  const id = useId();
  const anchor = `--tip-${id}`;
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const host = useRef<HTMLSpanElement>(null);
  const [isShown, setIsShown] = useState(false);
  useEffect(() => () => clearTimeout(timer.current), []);

  // A control also gets the focus back by itself, and its tip would hide the neighbours that the hand is on its way to.
  useEffect(() => {
    if (!isShown) return;
    const hideForOthers = () => host.current?.matches(":hover") || setIsShown(false);
    addEventListener("pointermove", hideForOthers);
    return () => removeEventListener("pointermove", hideForOthers);
  }, [isShown]);

  function showSoon() {
    clearTimeout(timer.current);
    if (children.props.disabled && !onDisabled) return;
    timer.current = setTimeout(() => setIsShown(true), REST_MS);
  }

  function hide() {
    clearTimeout(timer.current);
    setIsShown(false);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for the control inside, which may be disabled
    <span
      ref={host}
      className="tip-host"
      style={{ anchorName: anchor }}
      onPointerEnter={showSoon}
      onPointerLeave={hide}
      onPointerDown={hide}
      onFocus={(event) => event.target.matches(":focus-visible") && showSoon()}
      onBlur={hide}
    >
      {cloneElement(children, { "aria-describedby": isShown ? id : undefined })}
      {isShown &&
        createPortal(
          <span
            id={id}
            role="tooltip"
            className={above ? "tip above" : "tip"}
            style={{ positionAnchor: anchor }}
          >
            {text}
          </span>,
          document.body,
        )}
    </span>
  );
}
