/*
 * Shows the short name of the window's group with its colour, either as plain text or as a button
 * that opens a menu of groups. The choice depends on whether switching is possible at all. Picking
 * another group only reports its short name through `onSwitch`; the chip changes when the parent
 * passes new props.
 */
import { useRef, useState } from "react";
import { ContextMenu } from "../kit/ContextMenu.tsx";
import { Icon } from "../kit/Icon.tsx";
import { menuPoint } from "../kit/menuPoint.ts";
import { groupColour } from "./labels.ts";
import "./GroupChip.css";

type Group = { short_name: string; display_name?: string | null };

type Props = {
  group: Group | null;
  groups: Group[];
  /** Short name of the window's group. */
  active: string | null;
  /** The window belongs to this group for good. */
  pinned?: boolean;
  onSwitch?: (shortName: string) => void;
};

/** Whose data the window shows, and the way to another group. */
export function GroupChip({ group, groups, active, pinned = false, onSwitch }: Props) {
  // Both the open flag and the place of the menu: null means closed.
  const [menu, setMenu] = useState<{ x: number; y: number } | null>(null);
  const buttonRef = useRef<HTMLButtonElement>(null);
  // Stands after the hooks, because React needs them called in the same order on every render,
  // with or without a group.
  if (!group) return null;
  const { short_name, display_name } = group;
  const name = display_name ? `${short_name} — ${display_name}` : short_name;
  const title = pinned
    ? `Окно закреплено за группой ${name}`
    : `Группа ${name}. Нажмите, чтобы переключить группу.`;

  const content = (
    <>
      <span className="group-chip-dot" style={{ background: groupColour(short_name) }} />
      <span className="ellipsis">{short_name}</span>
    </>
  );

  // A pinned window, a missing handler or an empty list leaves nothing to switch to, so no button
  // is offered.
  if (pinned || !onSwitch || groups.length === 0) {
    return (
      <span className="group-chip" title={title}>
        {content}
        {pinned && (
          <span className="note" title="Окно закреплено за этой группой">
            закреплено
          </span>
        )}
      </span>
    );
  }

  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        className="group-chip"
        title={title}
        aria-haspopup="menu"
        onClick={(event) => setMenu(menuPoint(event))}
      >
        {content}
        <Icon name="chevronDown" size={12} />
      </button>
      {menu && (
        <ContextMenu
          x={menu.x}
          y={menu.y}
          items={groups.map((other) => ({
            label: menuLabel(other),
            icon: other.short_name === active ? "check" : undefined,
            onSelect: () => {
              // Picking the group with the check mark is no switch, so the focus stays and the
              // parent isn't told.
              if (other.short_name === active) return;
              // The keys go on in the screens of that group.
              buttonRef.current?.blur();
              onSwitch(other.short_name);
            },
          }))}
          onClose={() => setMenu(null)}
        />
      )}
    </>
  );
}

/**
 * A display name equal to the short name is dropped: "sales" with "sales" gives "sales", while
 * "sales" with "Продажи" gives "sales — Продажи".
 */
function menuLabel({ short_name, display_name }: Group) {
  return display_name && display_name !== short_name ? `${short_name} — ${display_name}` : short_name;
}
