import { useCallback, useEffect, useLayoutEffect, useMemo, useState } from "react";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { writeLocalValue } from "../lib/localStore.ts";

export type Appearance = ReturnType<typeof useAppearance>;
export type Theme = Answer<"theme.get">["theme"];
export type TextSize = Answer<"textSize.get">["textSize"];
type Look = { theme?: Theme; textSize?: TextSize };
/** A look heard from another window must not go back there: it may have changed again meanwhile. */
type ShownLook = Look & { isFromOtherWindow?: boolean };

const LAST_LOOK_KEY = "korvan_last_look";
const DARK_SYSTEM = matchMedia("(prefers-color-scheme: dark)");

/** Theme and text size of the page, as the user chose them. */
export function useAppearance() {
  const [look, setLook] = useState<ShownLook>({});
  const { theme, textSize, isFromOtherWindow } = look;

  useEffect(() => {
    const take = (answer: Look) => setLook((old) => ({ ...old, ...answer, isFromOtherWindow: false }));
    // Without an answer the page stays as it is.
    callDomain("theme.get", {}).then(take, () => {});
    callDomain("textSize.get", {}).then(take, () => {});
  }, []);

  useEffect(() => {
    // Heard only from the other windows: a choice made in one counts in all.
    const follow = ({ key, newValue }: StorageEvent) => {
      if (key === LAST_LOOK_KEY && newValue) setLook({ ...JSON.parse(newValue), isFromOtherWindow: true });
    };
    addEventListener("storage", follow);
    return () => removeEventListener("storage", follow);
  }, []);

  useLayoutEffect(() => {
    if (textSize) document.documentElement.dataset.textSize = textSize;
    // The stored choice comes late at a cold start, so the page begins with the look of the last one.
    if (theme && textSize && !isFromOtherWindow)
      writeLocalValue(LAST_LOOK_KEY, JSON.stringify({ theme, textSize }));
  }, [theme, textSize, isFromOtherWindow]);

  useLayoutEffect(() => {
    if (!theme) return;
    const apply = () => {
      const isDark = theme === "dark" || (theme === "system" && DARK_SYSTEM.matches);
      document.documentElement.dataset.theme = isDark ? "dark" : "light";
    };
    apply();
    DARK_SYSTEM.addEventListener("change", apply);
    return () => DARK_SYSTEM.removeEventListener("change", apply);
  }, [theme]);

  // What cannot be stored still holds in this window.
  const onSetTheme = useCallback((theme: Theme) => {
    setLook((old) => ({ ...old, theme, isFromOtherWindow: false }));
    callDomain("theme.set", { theme }).catch(() => {});
  }, []);
  const onSetTextSize = useCallback((textSize: TextSize) => {
    setLook((old) => ({ ...old, textSize, isFromOtherWindow: false }));
    callDomain("textSize.set", { textSize }).catch(() => {});
  }, []);

  return useMemo(
    () => ({ theme: theme ?? "light", textSize: textSize ?? "lg", onSetTheme, onSetTextSize }) as const,
    [theme, textSize, onSetTheme, onSetTextSize],
  );
}
