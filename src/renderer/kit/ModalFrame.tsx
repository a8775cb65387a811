import { type KeyboardEvent, type ReactNode, useInsertionEffect, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { topModal } from "../lib/isFormOpen.ts";
import { IconButton } from "./controls/IconButton.tsx";
import { SentFields } from "./controls/SentFields.tsx";
import { useDialogLayer } from "./DialogLayer.tsx";
import { type ModalDrag, modalDragStyle } from "./useModalDrag.ts";
import type { ModalEdge, ModalSizing } from "./useModalSizing.ts";
import { useWindowKey } from "./useWindowKey.ts";
import "./ModalFrame.css";

type Props = {
  /** Heading and accessible name. */
  title: string;
  /** The accessible name where the heading says more than what the dialog is. */
  label?: string;
  /** Stand in the header, before the cross. */
  tools?: ReactNode;
  children: ReactNode;
  /** The buttons at the bottom, the one that leads on last. */
  actions?: ReactNode;
  /** Stands at the other end of their line: what went wrong, what is being done, a way to something else. */
  aside?: ReactNode;
  /** Without it the frame has no cross, and neither Escape nor a click beside the box does anything. */
  onClose?: () => void;
  closeLabel?: string;
  closeOnEscape?: boolean;
  /** Text that was typed in a form is never given up for a click beside the box. */
  closeOnBackdrop?: boolean;
  /** While set, nothing closes the frame, and its fields take nothing. */
  busy?: boolean;
  /** "recovery" lies under the others, "upper" above a modal that stays open. */
  layer?: "recovery" | "modal" | "upper";
  /** In page pixels; a narrower window narrows the box. */
  width?: number;
  /** For content that gets taller or shorter: the box stands on its upper edge, and what the hand is on doesn't move. */
  grows?: boolean;
  /** As large as the window, and dark: shows a picture and nothing beside it. */
  whole?: boolean;
  /** Makes the box a form: Enter in a field and the submit button among the actions call this. */
  onSubmit?: () => void;
  /** From `useModalDrag`: the box can be moved by its header. */
  drag?: ModalDrag;
  /** From `useModalSizing`: the user decides how large the box is. */
  sizing?: ModalSizing;
};

const LAYERS = {
  recovery: "var(--layer-recovery)",
  modal: "var(--layer-modal)",
  upper: "var(--layer-upper-modal)",
};

const EDGES: ModalEdge[] = ["right", "bottom", "corner"];

const FOCUSABLE =
  "a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex], [contenteditable=true]";

/** A dialog over the dimmed window: holds the focus while it is open and gives it back when it goes. */
export function ModalFrame({
  title,
  label = title,
  tools,
  children,
  actions,
  aside,
  onClose,
  closeLabel = "Закрыть",
  closeOnEscape = true,
  closeOnBackdrop = true,
  busy = false,
  layer = "modal",
  width = 440,
  grows = false,
  whole = false,
  onSubmit,
  drag,
  sizing,
}: Props) {
  const ownRef = useRef<HTMLDivElement>(null);
  const boxRef = drag?.ref ?? ownRef;
  const layerElement = useDialogLayer();
  const pressBeganOnOverlay = useRef(false);
  const typedFields = useRef(new Set<HTMLInputElement | HTMLTextAreaElement>());
  const lastFocused = useRef<HTMLElement>(null);
  const focusedBefore = useRef<Element>(null);

  // A dialog whose place this one takes has just given the focus back, and no field of this one has it yet.
  useInsertionEffect(() => {
    focusedBefore.current = document.activeElement;
  }, []);

  // Before the page is drawn: a dialog that takes another's place then finds the focus given back, not taken.
  useLayoutEffect(() => {
    const box = boxRef.current;
    if (!box?.contains(document.activeElement)) box?.focus();
    return () => {
      const { activeElement } = document;
      // The dialog below closes first when both close together, and has given the focus back already.
      const isBack = !activeElement?.contains(box) && !activeElement?.closest("[role=dialog]");
      if (!isBack && focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus();
    };
  }, [boxRef]);

  // The dialog of a tab in the background is still mounted, but not meant.
  const isShown = () => boxRef.current?.checkVisibility() ?? false;

  useWindowKey("Escape", (event) => {
    if (!onClose || !closeOnEscape || busy || !isShown()) return;
    event.preventDefault();
    onClose();
  });

  // A button that disables itself loses the focus, and Tab would lead on behind the dialog: it leads back instead. Of
  // several dialogs each takes the focus in turn, the one on top last.
  useWindowKey("Tab", (event) => {
    if (event.target !== document.body || !isShown()) return;
    event.preventDefault();
    const lost = lastFocused.current;
    boxRef.current?.focus();
    lost?.focus();
  });

  // The browser would select all that lies behind, too.
  useWindowKey("KeyA", (event) => {
    const isMeant = (event.ctrlKey || event.metaKey) && !event.defaultPrevented && !isTextField(event.target);
    if (!isMeant || !boxRef.current || topModal() !== boxRef.current) return;
    event.preventDefault();
    getSelection()?.selectAllChildren(boxRef.current);
  });

  const content = (
    <>
      <div className="modal-body">
        <SentFields busy={busy}>{children}</SentFields>
      </div>
      {(actions || aside) && (
        <div className="modal-actions">
          {aside && <div className="modal-aside">{aside}</div>}
          {actions && <div className="modal-buttons">{actions}</div>}
        </div>
      )}
    </>
  );

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape and the cross do the same for the keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className="modal-overlay"
      style={{ zIndex: LAYERS[layer] }}
      onPointerDown={(event) => {
        pressBeganOnOverlay.current = event.target === event.currentTarget;
      }}
      onClick={(event) => {
        // What lies under the dialog in the component tree must not take its clicks for its own.
        event.stopPropagation();
        const isBeside = event.target === event.currentTarget && pressBeganOnOverlay.current;
        const holdsText = [...typedFields.current].some((field) => field.isConnected && field.value);
        if (isBeside && closeOnBackdrop && !busy && !holdsText) onClose?.();
      }}
    >
      <div
        ref={boxRef}
        className={`modal${grows ? " grows" : ""}${whole ? " whole" : ""}`}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        tabIndex={-1}
        style={{
          ...modalDragStyle(drag?.offset ?? null, { width: whole ? undefined : width }),
          ...sizing?.style,
        }}
        onFocus={(event) => {
          lastFocused.current = event.target;
        }}
        onInput={({ target }) => {
          if (isWrittenIn(target)) typedFields.current.add(target);
        }}
        onKeyDown={(event) => {
          keepFocusInside(event);
          // The one that has opened the dialog may still be held.
          if (event.key === "Enter" && event.repeat && !isTextArea(event.target)) event.preventDefault();
        }}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a button among the tools does the same */}
        <div
          className={drag ? "modal-head movable" : "modal-head"}
          title={drag && "Окно можно перетащить — потяните за заголовок"}
          onPointerDown={drag?.onHeaderPointerDown}
          onDoubleClick={({ target }) => {
            if (!(target as Element).closest("button")) sizing?.toggleMaximized();
          }}
        >
          <h2>{title}</h2>
          {tools && <div className="modal-tools">{tools}</div>}
          {onClose && <IconButton icon="x" size={16} label={closeLabel} disabled={busy} onClick={onClose} />}
        </div>
        {onSubmit ? (
          <form
            className="modal-form"
            onSubmit={(event) => {
              event.preventDefault();
              // The dialog may have been opened from within another form.
              event.stopPropagation();
              onSubmit();
            }}
          >
            {content}
          </form>
        ) : (
          content
        )}
        {sizing &&
          !sizing.isMaximized &&
          EDGES.map((edge) => (
            <span
              key={edge}
              className={`modal-edge ${edge}`}
              aria-hidden="true"
              title="Потяните, чтобы изменить размер окна"
              {...sizing.edge(edge)}
            />
          ))}
      </div>
    </div>,
    layerElement,
  );
}

/** A search is no loss, and neither is a box that was ticked. */
function isWrittenIn(field: EventTarget): field is HTMLInputElement | HTMLTextAreaElement {
  if (isTextArea(field)) return true;
  return field instanceof HTMLInputElement && !["search", "checkbox", "radio"].includes(field.type);
}

const isTextField = (target: EventTarget | null) =>
  target instanceof Element && target.matches("textarea, input:not([type=checkbox], [type=radio])");

const isTextArea = (field: EventTarget) => field instanceof HTMLTextAreaElement;

function keepFocusInside(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== "Tab" || event.defaultPrevented) return;
  const controls = [...event.currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    ({ tabIndex }) => tabIndex >= 0,
  );
  // Only the edges are looked at: asked about one out of sight, the page brings all its styles up to date.
  const isShown = (control: HTMLElement) => control.checkVisibility() && !control.closest("[inert]");
  const edges = [controls.find(isShown), controls.findLast(isShown)];
  const [to, from] = event.shiftKey ? edges.reverse() : edges;
  const { activeElement } = document;
  const isAtEdge = isSameStop(activeElement, from) || activeElement === event.currentTarget;
  if (!isAtEdge || !to) return;
  event.preventDefault();
  const chosen = controls.find(
    (control) => isSameStop(control, to) && control.matches(":checked") && isShown(control),
  );
  (chosen ?? to).focus();
}

/** Tab passes over all radio buttons of a choice but one. */
function isSameStop(one: Element | null, other: Element | undefined) {
  if (!(one instanceof HTMLInputElement && other instanceof HTMLInputElement)) return one === other;
  return one === other || (one.type === "radio" && other.type === "radio" && one.name === other.name);
}
