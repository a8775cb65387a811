import { useContext, useState } from "react";
import { TabShown } from "../TabShown.ts";
import { useSettled } from "./useSettled.ts";

const READING_MS = 5000;

/**
 * For a list with several commands: the error of the one that failed last, until it is tried again or the list has been
 * read once more. Then nobody needs it any longer, but everybody gets the time to read it.
 */
export function useNewestError(errors: (string | null)[], list: unknown) {
  const isShown = useContext(TabShown);
  const [seen, setSeen] = useState({ errors, newest: null as string | null, list });
  // Nobody reads it while another tab is on view.
  const isRead = useSettled(isShown ? seen : null, READING_MS) === seen;
  if (errors.some((error, index) => error !== seen.errors[index])) {
    const news = errors.find((error, index) => error !== null && error !== seen.errors[index]);
    if (news) setSeen({ errors, newest: news, list });
    else setSeen({ ...seen, errors, newest: errors.includes(seen.newest) ? seen.newest : null });
  } else if (isRead && seen.newest && list !== seen.list) {
    setSeen({ ...seen, newest: null });
  }
  return seen.newest;
}
