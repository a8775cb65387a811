import { withoutMarksAndGaps } from "../../domain/utils/withoutMarksAndGaps.ts";
import { BrandEye } from "../kit/BrandEye.tsx";
import { Icon } from "../kit/Icon.tsx";
import { tabLabel, viewIcon } from "./labels.ts";
import type { TabRecord } from "./model.ts";

/** A tab's icon and name, in the bar and under the pointer that drags it. */
export function TabContent({ tab }: { tab: TabRecord }) {
  const icon = viewIcon(tab.view);
  const label = tabLabel(tab);
  return (
    <>
      {tab.view.name === "hub" ? <BrandEye width={13} /> : icon && <Icon name={icon} size={13} />}
      {/* The bar has a tip for the whole tab. */}
      <span className="tab-name ellipsis" title="" data-room-for={withoutMarksAndGaps(label)}>
        {label}
      </span>
    </>
  );
}
