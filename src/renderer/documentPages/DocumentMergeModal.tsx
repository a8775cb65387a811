import { type ReactNode, useRef, useState } from "react";
import type { ErrorPageItem } from "../../domain/services/documents/PagePreviews.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { AddSheets, PageSheets } from "../kit/PageSheets.tsx";
import { useModalDrag } from "../kit/useModalDrag.ts";
import { useModalSizing } from "../kit/useModalSizing.ts";
import type { PagePictures } from "./createPagePictures.ts";
import { MergePageViewer } from "./MergePageViewer.tsx";
import { type DeskPage, isDamagedPhoto } from "./pageList.ts";
import { useThumbnails } from "./useThumbnails.ts";
import "./DocumentMergeModal.css";

type Props = {
  headerTitle: string;
  /** Stands above the pages: what the document is called. */
  children: ReactNode;
  pages: DeskPage[];
  leftOut: ErrorPageItem[];
  pictures: PagePictures;
  busy: boolean;
  addingFiles: boolean;
  error: string | null;
  confirmLabel: string;
  /** Another way on, at the foot. It makes room for the error. */
  aside?: ReactNode;
  onReorder: (from: number, to: number) => void;
  onRotate: (index: number) => void;
  onRemove: (index: number) => void;
  onAddFiles: () => void;
  onConfirm: () => void;
  onCancel: () => void;
};

const LEAST_SIZE = { width: 560, height: 380 };

/** Lays out the pages that a document is made of, to put them in order, turn them and take them away. */
export function DocumentMergeModal({ pages, leftOut, pictures, busy, ...props }: Props) {
  const { addingFiles, error, onReorder, onRotate, onRemove, onCancel } = props;
  const [viewed, setViewed] = useState<number | null>(null);
  const desk = useRef<HTMLDivElement>(null);
  const { thumbs, failures } = useThumbnails(pages, pictures);
  const sizing = useModalSizing(LEAST_SIZE, "docs-merge-modal-size-v1");

  function removePage(index: number) {
    const sheets = desk.current;
    // Scrolled down, a shorter desk would slide under the hand. It keeps its length until that has gone or turns to the keys.
    const isUnderHand = sheets?.closest(".modal-body")?.scrollTop && !sheets.querySelector(":focus-visible");
    if (sheets) sheets.style.minHeight = isUnderHand ? `${sheets.offsetHeight}px` : "";
    onRemove(index);
  }

  function closeViewer() {
    // Back to the sheet that was shown last, which need not be the one it began with.
    if (viewed !== null) desk.current?.querySelectorAll<HTMLElement>(".page-sheet-picture")[viewed]?.focus();
    setViewed(null);
  }

  return (
    <ModalFrame
      title={props.headerTitle}
      width={860}
      grows={!sizing.style}
      drag={useModalDrag()}
      sizing={sizing}
      closeOnEscape={false}
      closeOnBackdrop={false}
      busy={busy}
      onClose={onCancel}
      onSubmit={props.onConfirm}
      aside={error ? <ErrorLine>{error}</ErrorLine> : props.aside}
      actions={
        <>
          <Button disabled={busy} onClick={onCancel}>
            Отмена
          </Button>
          <Button type="submit" tone="accent" disabled={addingFiles} busy={busy} busyLabel="Загрузка…">
            {props.confirmLabel}
          </Button>
        </>
      }
    >
      {props.children}
      {leftOut.length > 0 && (
        <div className="left-out">
          <p>Не вошло в документ: {leftOut.length} — форматы ниже не поддерживаются для объединения.</p>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: from here the keyboard scrolls a long one */}
          <ul className="note" tabIndex={0}>
            {leftOut.map(({ path, name, error }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a file may stand here for several of its pages
              <li key={index} title={path}>
                {name} — {error}
              </li>
            ))}
          </ul>
        </div>
      )}
      <div
        ref={desk}
        className="pages-desk"
        onPointerLeave={({ currentTarget }) => {
          currentTarget.style.minHeight = "";
        }}
      >
        <PageSheets
          sheets={pages.map((page) => ({
            key: page.key,
            name: page.name,
            rotation: page.rotation ?? 0,
            picture: thumbs.get(page.key) ?? null,
            failure: isDamagedPhoto(page) ? "фото повреждено" : failures.get(page.path),
            icon: page.kind === "pdf" ? "fileText" : "image",
          }))}
          disabled={busy}
          onMove={onReorder}
          onTurn={onRotate}
          onRemove={removePage}
          onOpen={setViewed}
        >
          <AddSheets busy={addingFiles} disabled={busy} onClick={props.onAddFiles}>
            {addingFiles ? "Добавление…" : "Добавить фото или PDF"}
          </AddSheets>
        </PageSheets>
      </div>
      {viewed !== null && (
        <MergePageViewer
          {...{ pages, pictures }}
          index={viewed}
          thumb={thumbs.get(pages[viewed]?.key ?? "")}
          onTurn={onRotate}
          onGoto={setViewed}
          onClose={closeViewer}
        />
      )}
    </ModalFrame>
  );
}
