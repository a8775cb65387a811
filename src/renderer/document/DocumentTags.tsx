/*
 * Shows a document's tags as a row of chips, or a short note if there are none. One callback
 * serves both ways to open a tag: `attach` gets a plain call and one that passes on options.
 */
import { Block } from "../kit/Block.tsx";
import { LinkChip } from "../kit/controls/Chip.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";

type Tag = { id: number; name: string };
/**
 * Left out, `options` mean the ordinary opening; the only value the type allows is `activate:
 * false`.
 */
export type OpenTag = (tag: Tag, options?: { activate: false }) => void;

/** The tags of a document; each leads to all documents that have it. */
export function DocumentTags({ tags, onOpenTag }: { tags: Tag[]; onOpenTag: OpenTag }) {
  const { attach, menuNode } = useOpenInNewTab();
  return (
    <Block title={`Теги (${tags.length})`} quiet>
      {tags.length === 0 ? (
        <p className="note">Без тегов</p>
      ) : (
        <div className="row">
          {tags.map(({ id, name }) => (
            <LinkChip
              key={id}
              title={`Показать документы с тегом «${name}»`}
              {...attach(
                () => onOpenTag({ id, name }),
                (options) => onOpenTag({ id, name }, options),
              )}
            >
              {name}
            </LinkChip>
          ))}
        </div>
      )}
      {menuNode}
    </Block>
  );
}
