import { readPopoutView } from "../tabs/pageFragment.ts";

/**
 * Only the main window is told how speech fares. In any other one people would dictate to nobody, and wait for a text that
 * sounds elsewhere.
 */
export const HEARS_SPEECH = readPopoutView(location.hash) === null;
