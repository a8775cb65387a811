import type { ReactNode } from "react";
import { BrandEye } from "../kit/BrandEye.tsx";
import { Icon } from "../kit/Icon.tsx";
import { tabLabel, viewIcon } from "./labels.ts";
import type { TabRecord } from "./model.ts";

/** A tab's icon and name, in the bar and under the pointer that drags it. */
export function TabContent({ tab, children }: { tab: TabRecord; children?: ReactNode }) {
  const icon = viewIcon(tab.view);
  return (
    <>
      {tab.view.name === "hub" ? <BrandEye width={13} /> : icon && <Icon name={icon} size={13} />}
      {/* The bar has a tip for the whole tab. */}
      <span className="ellipsis" title="">
        {tabLabel(tab)}
        {children}
      </span>
    </>
  );
}
