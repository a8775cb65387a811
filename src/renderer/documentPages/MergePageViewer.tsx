/*
 * Shows one page of the list in a window of its own, with turning and stepping to its neighbours.
 * The index belongs to the caller: arrows and keys only ask for another through onGoto, and the
 * new index starts a new drawing. Until that is ready the thumbnail stands in.
 */
import { useEffect, useState } from "react";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useWindowKey } from "../kit/useWindowKey.ts";
import type { PagePictures } from "./createPagePictures.ts";
import type { DeskPage } from "./pageList.ts";
import "./MergePageViewer.css";

type Props = {
  pages: DeskPage[];
  index: number;
  pictures: PagePictures;
  /** Stands in until the page is drawn. */
  thumb?: string;
  onTurn: (index: number) => void;
  onGoto: (index: number) => void;
  onClose: () => void;
};

const WIDTH = 1400;

/** One page as large as the window. */
export function MergePageViewer({ pages, index, pictures, thumb, onTurn, onGoto, onClose }: Props) {
  const page = pages[index];
  // The key tells which page the picture belongs to, so after a step the former page's picture
  // isn't shown under the new title.
  const [drawn, setDrawn] = useState<{ key: string; picture: string | null }>();
  useEffect(() => {
    if (!page) return;
    let isOver = false;
    // Why a file can't be read stands on its sheets.
    const drawing = pictures.mergePageImage(page, WIDTH).catch(() => null);
    drawing.then((picture) => {
      if (!isOver) setDrawn({ key: page.key, picture });
    });
    // A slow drawing may finish after the viewer has moved on, and without this flag it would
    // replace the newer one.
    return () => {
      isOver = true;
    };
  }, [page, pictures]);

  // Wraps round at both ends: of 5 pages, a step back from 0 gives (0 - 1 + 5) % 5 = 4. Adding the
  // length keeps the remainder from going negative.
  const leadOn = (step: number) => onGoto((index + step + pages.length) % pages.length);
  useWindowKey("ArrowLeft", () => leadOn(-1));
  useWindowKey("ArrowRight", () => leadOn(1));

  // Has to stay below the hooks, which must run in the same order on every render.
  if (!page) return null;
  const isDrawn = drawn?.key === page.key;
  // A failed drawing falls back to the thumbnail too, so the failure text appears only when there
  // is neither.
  const picture = (isDrawn && drawn.picture) || thumb;
  const { rotation = 0, name, path } = page;
  const place = `Стр. ${index + 1} из ${pages.length}`;
  const isOnly = pages.length < 2;
  return (
    <ModalFrame
      title={place}
      whole
      layer="upper"
      onClose={onClose}
      tools={
        <>
          <span className="viewer-name ellipsis" title={path}>
            {name}
          </span>
          <IconButton icon="rotateCw" size={17} label="Повернуть" onClick={() => onTurn(index)} />
        </>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the cross and Escape do the same */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div
        className="viewer-stage"
        onClick={({ target }) => {
          // Element rather than HTMLElement, since a click may land on an SVG icon inside a
          // button.
          if (target instanceof Element && !target.closest("img, button")) onClose();
        }}
      >
        <IconButton
          icon="chevronLeft"
          size={20}
          label="Предыдущая страница"
          disabled={isOnly}
          onClick={() => leadOn(-1)}
        />
        <div className="viewer-page">
          {picture ? (
            <img
              className={rotation % 180 === 90 ? "sideways" : undefined}
              src={picture}
              alt={`Страница ${index + 1}`}
              style={{ rotate: `${rotation}deg` }}
            />
          ) : (
            <p role="status">{isDrawn ? "Не удалось показать страницу" : "Готовим страницу…"}</p>
          )}
        </div>
        <IconButton
          icon="chevronRight"
          size={20}
          label="Следующая страница"
          disabled={isOnly}
          onClick={() => leadOn(1)}
        />
      </div>
    </ModalFrame>
  );
}
