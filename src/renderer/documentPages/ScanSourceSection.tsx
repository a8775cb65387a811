import { useCallback, useState } from "react";
import { Block } from "../kit/Block.tsx";
import { Fold } from "../kit/controls/Fold.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import "./ScanSourceSection.css";

type Props = {
  /** The local id. */
  docId: number;
  /** Another one means that the file may have changed. */
  reloadKey: string;
};

/** The photos that a document was put together from here, with what was read on them. */
export function ScanSourceSection({ docId, reloadKey }: Props) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another key asks again
  const read = useCallback(() => callDomain("docs.scanSource", { id: docId }), [docId, reloadKey]);
  const { pages = [] } = useLiveData(read).data ?? {};
  if (pages.length === 0) return null;
  return (
    <Block title="Фото и тексты скана · источник" quiet ruled>
      <ul className="scan-photos">
        {pages.map(({ pageNo, thumb }) => (
          <li key={pageNo} title={`Страница ${pageNo}`}>
            {thumb ? <img src={thumb} alt={`Стр. ${pageNo}`} /> : <Icon name="image" size={20} />}
          </li>
        ))}
      </ul>
      {pages.map((page) => (
        <PageText key={page.pageNo} page={page} />
      ))}
    </Block>
  );
}

function PageText({ page }: { page: Answer<"docs.scanSource">["pages"][number] }) {
  const [isOpen, setIsOpen] = useState(false);
  const { pageNo, ocrText } = page;
  return (
    <>
      <Fold open={isOpen} onToggle={setIsOpen}>
        Страница {pageNo}
        {!ocrText && " — текста нет"}
      </Fold>
      {isOpen && <p className="scan-text">{ocrText}</p>}
    </>
  );
}
