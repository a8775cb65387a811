import { useEffect, useState } from "react";
import type { FormDraft } from "./useKeptFields.ts";
import { changedFields } from "./useRowEdit.ts";

/**
 * What is chosen in a form beside its texts. `keptOf` names what is kept with them, for a thing that isn't there yet: of
 * any other the newer choices hold. It must keep its identity between renders.
 */
export function useKeptChoices<Choices extends object>(
  draft: FormDraft,
  initial: Choices,
  keptOf?: (choices: Choices) => Partial<Choices>,
) {
  const open = () => ({ draft, opened: initial, choices: { ...initial, ...draft.choices } });
  const [state, setState] = useState(open);
  // The first draft may belong to the same form in another window.
  if (state.draft !== draft) setState(open());

  const { choices, opened } = state;
  useEffect(() => {
    if (keptOf) draft.keepChoices(changedFields(keptOf(choices), opened));
  }, [draft, choices, opened, keptOf]);
  const choose = (changed: Partial<Choices>) =>
    setState((old) => ({ ...old, choices: { ...old.choices, ...changed } }));
  return [choices, choose] as const;
}
