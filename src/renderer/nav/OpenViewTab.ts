import type { TabView, ViewName } from "../../domain/utils/tabView.ts";

/** Shows a view in a new tab, which comes forward unless `activate` is false. */
export type OpenViewTab = (
  view: TabView,
  options?: { title?: string; activate?: boolean; sectionFrom?: ViewName },
) => void;
