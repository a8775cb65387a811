/*
 * Draws an icon button and, while a position is stored, a context menu at that position.
 */
import { type ComponentProps, useState } from "react";
import { ContextMenu, type ContextMenuItem } from "./ContextMenu.tsx";
import { IconButton } from "./controls/IconButton.tsx";

type Props = Pick<ComponentProps<typeof IconButton>, "icon" | "label" | "title"> & {
  items: ContextMenuItem[];
};

/** Opens a menu right below itself. */
export function MenuButton({ items, ...button }: Props) {
  // Null means closed, so one state tells both whether the menu is open and where it stands.
  const [place, setPlace] = useState<{ x: number; y: number } | null>(null);
  return (
    <>
      <IconButton
        {...button}
        aria-haspopup="menu"
        aria-expanded={place !== null}
        onClick={({ currentTarget }) => {
          // Measured anew at each click, relative to the viewport: a button with left 10 and
          // bottom 40 puts the menu at x 10, y 40.
          const { left, bottom } = currentTarget.getBoundingClientRect();
          setPlace({ x: left, y: bottom });
        }}
      />
      {place && <ContextMenu {...place} items={items} onClose={() => setPlace(null)} />}
    </>
  );
}
