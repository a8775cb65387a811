import { cloneElement, type ReactElement, useEffect, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { pageSize, toPagePixels } from "./pagePixels.ts";
import "./Tip.css";

type Props = {
  text: string;
  /** Puts the bubble above the control. */
  above?: boolean;
  /** Shows the tip also while the control is disabled. */
  onDisabled?: boolean;
  /** One control. */
  children: ReactElement<{ disabled?: boolean; "aria-describedby"?: string }>;
};

const REST_MS = 400;
const MAX_WIDTH = 280;
const MARGIN = 8;

/** Explains a control in a bubble once the pointer, or the keyboard's focus, has rested on it. */
export function Tip({ text, above = false, onDisabled = false, children }: Props) {
  const id = useId();
  const host = useRef<HTMLSpanElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [place, setPlace] = useState<{ left: number; top: number } | null>(null);
  useEffect(() => () => clearTimeout(timer.current), []);

  function showSoon() {
    clearTimeout(timer.current);
    if (children.props.disabled && !onDisabled) return;
    timer.current = setTimeout(() => {
      const control = host.current?.getBoundingClientRect();
      if (!control) return;
      const center = toPagePixels(control.left + control.width / 2);
      const half = MAX_WIDTH / 2 + MARGIN;
      setPlace({
        left: Math.max(half, Math.min(center, pageSize().width - half)),
        top: above ? toPagePixels(control.top) - MARGIN : toPagePixels(control.bottom) + MARGIN,
      });
    }, REST_MS);
  }

  function hide() {
    clearTimeout(timer.current);
    setPlace(null);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for the control inside, which may be disabled
    <span
      ref={host}
      className="tip-host"
      onPointerEnter={showSoon}
      onPointerLeave={hide}
      onPointerDown={hide}
      onFocus={(event) => event.target.matches(":focus-visible") && showSoon()}
      onBlur={hide}
    >
      {cloneElement(children, { "aria-describedby": place ? id : undefined })}
      {place &&
        createPortal(
          <span id={id} role="tooltip" className={above ? "tip above" : "tip"} style={place}>
            {text}
          </span>,
          document.body,
        )}
    </span>
  );
}
