import type { ReactNode } from "react";
import { Checkbox } from "../controls/Checkbox.tsx";
import type { Selected } from "./useSelection.ts";

/** Leads the head of a list. What can be done with the selected rows takes the place of its words. */
export function SelectAll({
  selected,
  allSelected,
  toggleAll,
  children,
}: Selected & { children: ReactNode }) {
  const { size } = selected;
  return (
    <>
      <Checkbox
        checked={allSelected}
        partial={size > 0 && !allSelected}
        label={size > 0 ? "Выбрать все" : undefined}
        onChange={toggleAll}
      >
        {size === 0 && "Выбрать все"}
      </Checkbox>
      {size > 0 && (
        <>
          <span className="selected-count">Выбрано {size}</span>
          {children}
        </>
      )}
    </>
  );
}
