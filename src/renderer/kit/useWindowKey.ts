import { useEffect, useEffectEvent } from "react";

/** Calls back on every press of the key anywhere in the window. "KeyA" means its place, whatever the layout. */
export function useWindowKey(key: string, onPress: (event: KeyboardEvent) => void) {
  const press = useEffectEvent(onPress);
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      if ((key.startsWith("Key") ? event.code : event.key) === key) press(event);
    };
    window.addEventListener("keydown", listen);
    return () => window.removeEventListener("keydown", listen);
  }, [key]);
}
