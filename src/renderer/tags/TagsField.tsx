import { useCallback, useEffect, useState } from "react";
import type { TagRow } from "../../domain/repositories/TagRepository.ts";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { Checklist } from "../kit/controls/Checklist.tsx";
import { Field } from "../kit/controls/Field.tsx";
import { Fold } from "../kit/controls/Fold.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";

import "./TagsField.css";

type Props = {
  label: string;
  /** Says that there is nothing to choose from. */
  none: string;
  /** The tags that the thing has so far. It must keep its identity between renders. */
  readChosen: () => Promise<Pick<TagRow, "id">[]>;
  /** Null until the user has chosen: sent like that, it leaves the tags as they are, also those that never arrived here. */
  value: number[] | null;
  onChange: (ids: number[]) => void;
  /** A tag that cannot be chosen. */
  except?: number;
  /** Tells what each tag means. */
  hints?: boolean;
  /** Stands folded until the user wants to choose; the text is the tip of what opens it. */
  foldTitle?: string;
};

/** Chooses among the tags of the group. */
export function TagsField({
  label,
  none,
  readChosen,
  value,
  onChange,
  except,
  hints = false,
  foldTitle,
}: Props) {
  const [isOpen, setIsOpen] = useState(false);
  // They stand first from then on: none moves when it is ticked.
  const [chosenAtOpening, setChosenAtOpening] = useState(value);
  // Those that come later stand behind all others, and none moves away under the hand.
  const [order] = useState(() => new Set<number>());
  const read = useCallback(async () => {
    const [chosen, all] = await Promise.all([readChosen(), callDomain("tags.list", {})]);
    const tags = new Map(all.map((tag) => [tag.id, tag]));
    for (const id of tags.keys()) order.add(id);
    const offered = [...order].flatMap((id) => (id === except ? [] : (tags.get(id) ?? [])));
    return { chosen: chosen.map(({ id }) => id), offered };
  }, [readChosen, except, order]);
  const tags = useLiveData(read, "tags-updated");
  // The one that is wanted may be a colleague's, and just made. A group that was just connected has none here yet.
  useEffect(() => {
    callDomain("tags.list", { refresh: true, ifOld: true }).catch(() => {});
  }, []);
  // One of them may be gone since.
  const chosen = (value ?? tags.data?.chosen ?? []).filter((id) =>
    tags.data?.offered.some((tag) => tag.id === id),
  );

  const choice = (
    <LoadState {...tags} inline loading={<Loading rows={3} rowHeight={32} />}>
      {({ offered, chosen: stored }) =>
        offered.length === 0 ? (
          <p className="note">{none}</p>
        ) : (
          <Checklist label={foldTitle && label}>
            {withFirst(offered, chosenAtOpening ?? stored).map(({ id, name, description }) => (
              <Checkbox
                key={id}
                checked={chosen.includes(id)}
                hint={hints ? description : null}
                onChange={(isChosen) =>
                  onChange(isChosen ? [...chosen, id] : chosen.filter((other) => other !== id))
                }
              >
                <span className="ellipsis" title={name}>
                  {name}
                </span>
              </Checkbox>
            ))}
          </Checklist>
        )
      }
    </LoadState>
  );
  if (!foldTitle) return <Field label={`${label} (${chosen.length})`}>{choice}</Field>;
  return (
    <div className="folded-tags">
      <Fold
        open={isOpen}
        onToggle={(isOpen) => {
          setIsOpen(isOpen);
          setChosenAtOpening(value);
        }}
        title={foldTitle}
      >
        {label}
        {chosen.length > 0 && ` (${chosen.length})`}
      </Fold>
      {isOpen && choice}
    </div>
  );
}

const withFirst = (tags: TagRow[], ids: number[]) =>
  tags.toSorted((one, other) => Number(ids.includes(other.id)) - Number(ids.includes(one.id)));
