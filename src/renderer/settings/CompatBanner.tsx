import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { useLegacyBuild } from "./useLegacyBuild.ts";

/** Tells once on every computer that this build lacks a part of the functions. */
export function CompatBanner() {
  const legacy = useLegacyBuild();
  const [isDismissed, setIsDismissed] = useState(false);
  if (!legacy || isDismissed) return null;
  const key = `compat-banner-dismissed:${legacy.channel}`;
  // Read every time: the banner of another tab may have been dismissed meanwhile.
  if (readLocalValue(key)) return null;

  function dismiss() {
    writeLocalValue(key, "1");
    setIsDismissed(true);
  }

  return (
    <Notice
      action={
        <Button tone="ghost" onClick={dismiss}>
          Понятно
        </Button>
      }
    >
      {legacy.notice}
    </Notice>
  );
}
