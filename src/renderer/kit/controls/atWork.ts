import type { MouseEvent } from "react";

/** For a button whose work is running: it ignores every press, but keeps the focus, which a disabled one would lose. */
export const AT_WORK = {
  disabled: false,
  "aria-disabled": true,
  "aria-busy": true,
  onClick: (event: MouseEvent) => {
    // A submit button would send its form a second time.
    event.preventDefault();
    event.stopPropagation();
  },
} as const;
