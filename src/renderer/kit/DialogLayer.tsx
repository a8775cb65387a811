import { createContext, type ReactNode, useCallback, useContext, useState } from "react";

const LayerContext = createContext<HTMLElement | null>(null);

/**
 * Draws the dialogs of a screen beside it and not within whatever opened them, whose size, scrolling and layer would hold
 * for them too. They are hidden and shown together with the screen.
 */
export function DialogLayer({ children }: { children: ReactNode }) {
  const [layer] = useState(() => document.createElement("div"));
  const attach = useCallback(
    (host: HTMLElement | null) => {
      host?.append(layer);
    },
    [layer],
  );
  return (
    <LayerContext value={layer}>
      {/* Comes first: the layer must be on the page when a dialog in it takes the focus. */}
      <div ref={attach} />
      {children}
    </LayerContext>
  );
}

/** Where a dialog is drawn: over the screen around it, else over the window. */
export const useDialogLayer = () => useContext(LayerContext) ?? document.body;
