import { createContext } from "react";

/** Whether the tab around is the one on view. Outside of tabs everything counts as shown. */
export const TabShown = createContext(true);
