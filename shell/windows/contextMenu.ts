import type { ContextMenuTarget, MenuItem } from "../desktop/DesktopShell.ts";

/** What a right click offers for the text under it; empty when there is nothing to do there. */
export function buildContextMenuItems(target: ContextMenuTarget): MenuItem[] {
  const { isEditable, canCut, canCopy, canPaste, canSelectAll } = target;
  const items: MenuItem[] = [];
  if (isEditable && canCut) items.push({ label: "Вырезать", role: "cut" });
  if (canCopy) items.push({ label: "Копировать", role: "copy" });
  if (isEditable && canPaste) items.push({ label: "Вставить", role: "paste" });
  if (canSelectAll) items.push({ label: "Выделить всё", role: "select-all" });
  return items;
}
