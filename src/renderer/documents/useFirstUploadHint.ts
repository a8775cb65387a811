import { useState } from "react";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";

const KEY = "docs-first-upload-hint";

/** Tells newcomers how documents come here, until they know it. */
export function useFirstUploadHint() {
  const [isOn, setIsOn] = useState(() => {
    const stored = readLocalValue(KEY);
    return stored !== undefined && stored !== "1";
  });
  return {
    isOn,
    dismiss() {
      setIsOn(false);
      writeLocalValue(KEY, "1");
    },
  };
}
