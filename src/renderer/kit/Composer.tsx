import { type KeyboardEvent, type ReactNode, type RefObject, useContext, useEffect, useRef } from "react";
import { PAUSE_MS } from "../lib/keepDoubleClicks.ts";
import { Icon } from "./Icon.tsx";
import { TabShown } from "./TabShown.ts";
import "./Composer.css";

type Props = {
  text: string;
  onText: (text: string) => void;
  placeholder: string;
  /** The send button, and Enter without Shift. */
  onSend: () => void;
  sendLabel?: string;
  sendTitle?: string;
  sendIcon?: "arrowUp" | "check";
  disabled?: boolean;
  /** For a while nothing can be written or sent. The focus stays in the field. */
  locked?: boolean;
  autoFocus?: boolean;
  /** The field grows with its text from so many lines … */
  rows?: number;
  /** … to this height, in page pixels; then the text scrolls. */
  maxHeight?: number;
  onKeyDown?: (event: KeyboardEvent) => void;
  fieldRef?: RefObject<HTMLTextAreaElement | null>;
  /** Between the field and the send button: dictation. */
  tools?: ReactNode;
  /** How to answer: `ComposerLine`s, and `ComposerMore` around those that were opened. */
  above?: ReactNode;
  below?: ReactNode;
};

/** A question, and how it is to be answered, in one frame. */
export function Composer({
  text,
  onText,
  placeholder,
  onSend,
  sendLabel = "Отправить",
  sendTitle = sendLabel,
  sendIcon = "arrowUp",
  disabled = false,
  locked = false,
  autoFocus,
  rows = 2,
  maxHeight = 202,
  onKeyDown,
  fieldRef,
  tools,
  above,
  below,
}: Props) {
  const ownRef = useRef<HTMLTextAreaElement>(null);
  const field = fieldRef ?? ownRef;
  const shownAtMs = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another field
  useEffect(() => {
    // People go on writing behind what already stands there; by itself the cursor would be before it.
    goToEnd(field.current);
    shownAtMs.current = performance.now();
  }, [field, placeholder]);
  // After that: the focus brings the cursor into sight.
  useFocusKept(field, `${placeholder} ${locked}`);
  return (
    <div className="composer">
      {above && <div className="composer-options">{above}</div>}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: by keys the focus stays on what they use */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div
        className="composer-question"
        onClick={({ detail, target }) => {
          // A word may have been corrected before, and one goes on behind what was dictated since.
          if (target instanceof Element && target.closest("button")) goToEnd(field.current);
          // Whoever has dictated a question sends it with Enter, which would press the microphone again.
          if (detail > 0) field.current?.focus();
        }}
      >
        <textarea
          // Ctrl+Z in the same field would bring back what stood there before.
          key={placeholder}
          ref={field}
          style={{ minHeight: `calc(${rows * 1.5}em + 12px)`, maxHeight }}
          aria-label={placeholder}
          placeholder={placeholder}
          value={text}
          disabled={disabled}
          readOnly={locked}
          // Only the first one: the others take its place when people may have gone on to something else.
          // biome-ignore lint/a11y/noAutofocus: the screen says whether people come here to write
          autoFocus={autoFocus && field.current === null}
          onChange={(event) => {
            shownAtMs.current = Number.NEGATIVE_INFINITY;
            onText(event.target.value);
          }}
          onKeyDown={(event) => {
            onKeyDown?.(event);
            // While a character is put together from several keys, Enter only ends that.
            if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
            event.preventDefault();
            // One that is still held, or pressed twice by a slip, was meant for what stood here before this unfinished text.
            const isSlip = event.repeat || event.timeStamp - shownAtMs.current <= PAUSE_MS;
            if (!locked && !isSlip) onSend();
          }}
        />
        {tools}
        <button
          type="button"
          className="composer-send"
          aria-label={sendLabel}
          title={sendTitle}
          disabled={disabled || locked || !text.trim()}
          onClick={onSend}
        >
          <Icon name={sendIcon} size={17} />
        </button>
      </div>
      {below}
    </div>
  );
}

/** Puts the cursor behind the text, where one goes on writing. */
export function goToEnd(field: HTMLTextAreaElement | null) {
  field?.setSelectionRange(field.value.length, field.value.length);
}

/**
 * The buttons that send and stop lose the focus when they have done so, and a field does when another takes its place.
 * Then it goes to the field.
 */
function useFocusKept(field: RefObject<HTMLTextAreaElement | null>, state: string) {
  const isShown = useContext(TabShown);
  const stateBefore = useRef(state);
  useEffect(() => {
    const hasChanged = stateBefore.current !== state;
    stateBefore.current = state;
    const isLost = document.activeElement?.matches("body, :disabled");
    if (hasChanged && isShown && isLost) field.current?.focus();
  }, [field, state, isShown]);
}

/** Options side by side; `apart` when each is a word with a field of its own. */
export function ComposerLine({ apart = false, children }: { apart?: boolean; children: ReactNode }) {
  return <div className={apart ? "composer-line apart" : "composer-line"}>{children}</div>;
}

export function ComposerMore({ children }: { children: ReactNode }) {
  return <div className="composer-more">{children}</div>;
}
