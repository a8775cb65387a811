import { useCallback, useEffect, useState } from "react";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

export type Theme = Answer<"theme.get">["theme"];
export type TextSize = Answer<"textSize.get">["textSize"];

/** Theme and text size of the page, as the user chose them. */
export function useAppearance() {
  const [theme, setTheme] = useState<Theme>("light");
  const [textSize, setTextSize] = useState<TextSize>("lg");

  const showTheme = useCallback((chosen: Theme) => {
    setTheme(chosen);
    applyTheme(chosen);
  }, []);
  const showTextSize = useCallback((chosen: TextSize) => {
    setTextSize(chosen);
    document.documentElement.dataset.textSize = chosen;
  }, []);

  useEffect(() => {
    // Without an answer the page stays as it is.
    callDomain("theme.get", {}).then(
      ({ theme }) => showTheme(theme),
      () => {},
    );
    callDomain("textSize.get", {}).then(
      ({ textSize }) => showTextSize(textSize),
      () => {},
    );
  }, [showTheme, showTextSize]);

  useEffect(() => {
    if (theme !== "system") return;
    const follow = () => applyTheme(theme);
    DARK_SYSTEM.addEventListener("change", follow);
    return () => DARK_SYSTEM.removeEventListener("change", follow);
  }, [theme]);

  const onSetTheme = useCallback(
    (chosen: Theme) => {
      showTheme(chosen);
      // The choice holds in this window even when it cannot be stored.
      callDomain("theme.set", { theme: chosen }).catch(() => {});
    },
    [showTheme],
  );
  const onSetTextSize = useCallback(
    (chosen: TextSize) => {
      showTextSize(chosen);
      callDomain("textSize.set", { textSize: chosen }).catch(() => {});
    },
    [showTextSize],
  );

  return { theme, textSize, onSetTheme, onSetTextSize };
}

const DARK_SYSTEM = matchMedia("(prefers-color-scheme: dark)");

function applyTheme(theme: Theme) {
  const isDark = theme === "dark" || (theme === "system" && DARK_SYSTEM.matches);
  document.documentElement.dataset.theme = isDark ? "dark" : "light";
}
