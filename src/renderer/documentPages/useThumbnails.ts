import { useEffect, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { type PagePictures, THUMB_WIDTH } from "./createPagePictures.ts";
import type { DeskPage } from "./pageList.ts";

type Texts = ReadonlyMap<string, string>;

/** The small pictures of the pages, and why others have none. They are drawn one after another, in the order of the list. */
export function useThumbnails(pages: DeskPage[], pictures: PagePictures) {
  /** By the key of the page. */
  const [thumbs, setThumbs] = useState<Texts>(new Map());
  /** By the path of the file: each change draws all sheets anew, and it can have thousands. */
  const [failures, setFailures] = useState<Texts>(new Map());
  useEffect(() => {
    let isOver = false;
    async function drawAll() {
      for (const page of pages) {
        try {
          const picture = await pictures.mergePageImage(page, THUMB_WIDTH);
          if (picture) setThumbs(withText(page.key, picture));
        } catch (error) {
          setFailures(withText(page.path, errorMessage(error)));
        }
        if (isOver) return;
      }
    }
    drawAll();
    return () => {
      isOver = true;
    };
  }, [pages, pictures]);
  return { thumbs, failures };
}

const withText = (key: string, text: string) => (old: Texts) =>
  old.get(key) === text ? old : new Map(old).set(key, text);
