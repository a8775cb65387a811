import { useState } from "react";
import { readLocalValue, removeLocalValue, writeLocalValue } from "../lib/localStore.ts";

export const COLUMN_WIDTHS = { min: 320, usual: 720, max: 1600 };

/** How wide the messages are, on this computer and in this group; null until somebody has drawn them wider or narrower. */
export function useColumnWidth(group = "g") {
  const key = `chat-content-width:${group}`;
  const [width, setWidth] = useState(() => readWidth(key));
  return {
    width,
    setWidth,
    keepWidth: (width: number) => writeLocalValue(key, `${width}`),
    resetWidth() {
      setWidth(null);
      removeLocalValue(key);
    },
  };
}

function readWidth(key: string) {
  const width = Number.parseInt(readLocalValue(key) ?? "", 10);
  return Number.isNaN(width) ? null : Math.min(COLUMN_WIDTHS.max, Math.max(COLUMN_WIDTHS.min, width));
}
