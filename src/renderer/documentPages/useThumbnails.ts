import { useEffect, useState } from "react";
import { type PagePictures, THUMB_WIDTH } from "./createPagePictures.ts";
import type { DeskPage } from "./pageList.ts";

/** The small pictures of the pages, by the key of the page. They are drawn one after another, in the order of the list. */
export function useThumbnails(pages: DeskPage[], pictures: PagePictures) {
  const [drawn, setDrawn] = useState<ReadonlyMap<string, string>>(new Map());
  useEffect(() => {
    let isOver = false;
    async function drawAll() {
      for (const page of pages) {
        const picture = await pictures.mergePageImage(page, THUMB_WIDTH);
        if (isOver) return;
        if (picture) {
          setDrawn((old) => (old.get(page.key) === picture ? old : new Map(old).set(page.key, picture)));
        }
      }
    }
    drawAll();
    return () => {
      isOver = true;
    };
  }, [pages, pictures]);
  return drawn;
}
