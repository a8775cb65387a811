/*
 * Builds the pages on which a user picks a screen or window to share, as complete HTML strings
 * with their styles and scripts inside. The sources become items with short labels, the items get
 * as many pictures as the address can hold, and the picker turns them into cards. Other pages show
 * the loading, an error, or a last confirmation. No page calls back into the program: each answer
 * is a navigation to an address such as `share-pick:` or `share-cancel:1`, which the owner of the
 * window has to catch.
 */
import type { CaptureSource } from "../desktop/DesktopShell.ts";
import { ROOM_LINE_COLOR, ROOM_MAT_COLOR } from "./roomGeometry.ts";
import { escapeHtml, pageUrl } from "./roomPages.ts";

export type ShareItem = {
  id: string;
  kind: "screen" | "window";
  /** Short enough for a card. */
  label: string;
  /**
   * The whole name, shown as a tip, since the label may have lost its beginning or its end.
   */
  full: string;
  /**
   * Missing when the picture did not fit into the address.
   */
  thumb?: string;
};

/**
 * Includes the ellipsis, but not the number added to tell equal labels apart.
 */
const SHARE_LABEL_MAX = 60;
/** Browsers go to no longer address. */
const ADDRESS_MAX = 2 * 1024 * 1024;

const KIND_LABELS = { screen: "Весь экран", window: "Окно" };
const NAMELESS = { screen: "Экран", window: "Окно" };

/** What can be shared, screens first. The name of a window often begins with that of its document. */
export function buildShareItems(sources: Pick<CaptureSource, "id" | "name">[]): ShareItem[] {
  // Counts finished labels, so two different names that are shortened to the same text are also
  // told apart.
  const counts = new Map<string, number>();
  const kindOf = (id: string) => (id.startsWith("screen:") ? "screen" : "window");
  // The sort is stable: screens move to the front, and within each kind the order of the system
  // remains. Numbering comes after it and so follows the order on the page.
  return sources
    .map(({ id, name }) => ({ id, kind: kindOf(id), name: name.trim() }) as const)
    .toSorted((one, other) => Number(one.kind === "window") - Number(other.kind === "window"))
    .map(({ id, kind, name }) => {
      const full = name || NAMELESS[kind];
      // A dash divides only with space on both sides, so "2024-2025" stays whole.
      const parts = full.split(/\s+[-–—]\s+/).filter((part) => part.trim());
      // For windows the last part is kept: "План — Таблицы" becomes "Таблицы". Screens keep their
      // full name.
      const short = kind === "window" && parts.length > 1 ? String(parts.at(-1)).trim() : full;
      const label = short.length > SHARE_LABEL_MAX ? `${short.slice(0, SHARE_LABEL_MAX - 1)}…` : short;
      const count = (counts.get(label) ?? 0) + 1;
      counts.set(label, count);
      // The first of equal labels stays as it is, and the next become "Экран (2)", "Экран (3)".
      return { id, kind, label: count > 1 ? `${label} (${count})` : label, full };
    });
}

/** The items with as many of their pictures as the address of the page can hold. */
export function addThumbnails(items: ShareItem[], sources: CaptureSource[]): ShareItem[] {
  // Starts from the encoded length of the page without pictures, as encoding makes the text longer
  // than the HTML.
  let rest = ADDRESS_MAX - pageUrl(sharePickerHtml(items)).length;
  return items.map((item) => {
    const thumb = sources.find(({ id }) => id === item.id)?.thumbnailUrl ?? "";
    // Subtracted even when the picture is then left out. After the first that does not fit, `rest`
    // stays at or below zero and all later items go without, even those with small pictures.
    rest -= pageUrl(`<img src="${thumb}" alt="">`).length;
    return rest > 0 ? { ...item, thumb } : item;
  });
}

export const sharePickerHtml = (items: ShareItem[]) =>
  sharePickerShell(
    items
      .map(({ id, kind, label, full, thumb }) => {
        // Names of windows come from other programs, so they are escaped before they enter an
        // attribute.
        const tip = escapeHtml(full || label);
        // The script of the page reads `data-id` to report the choice, and `data-tip` with
        // `data-kind` for the hint in the footer.
        return `<button data-id="${escapeHtml(id)}" data-tip="${tip}" title="${tip}" data-kind="${KIND_LABELS[kind]}">
          ${picture(thumb)}<b>${escapeHtml(label)}</b><small>${KIND_LABELS[kind]}</small></button>`;
      })
      .join(""),
  );

export const sharePickerLoadingHtml = () => sharePickerShell("<p>Получаем список экранов…</p>");

/**
 * The reason is escaped as well, since an error may contain any text, such as "<прав>".
 */
export const sharePickerErrorHtml = (reason: string) =>
  sharePickerShell(
    `<p>Не удалось получить список экранов<br><small>${escapeHtml(reason || "причина неизвестна")}</small></p>`,
    "Закрыть",
  );

/**
 * Without a picture the name is all that the user can check, and the page tells him so.
 */
export const waylandConfirmHtml = (thumb: string, label: string, kindLabel: string) =>
  sharePage(
    `<h1>Вы покажете это участникам</h1>
    <section class="chosen">
      ${thumb ? picture(thumb) : "<div><span>Снимок система не отдала —<br>проверьте название</span></div>"}
      <b>${escapeHtml(label)}</b><small>${escapeHtml(kindLabel)}</small>
    </section>
    <footer>
      <a href="share-cancel:1">Отмена</a><a href="share-retry:1">Выбрать другое</a>
      <a href="share-ok:1" class="primary">Показывать</a>
    </footer>`,
  );

export const kindLabelOf = ({ kind }: ShareItem) => KIND_LABELS[kind];

/**
 * The frame remains when there is no picture, so all cards keep the same height.
 */
const picture = (thumb = "") => `<div>${thumb && `<img src="${escapeHtml(thumb)}" alt="">`}</div>`;

/**
 * `content` goes in as it is, so callers must escape it. One listener on the document serves all
 * cards, and a click beside them finds no `data-id` and does nothing. The id is encoded for its
 * address, `window:1` as `window%3A1`.
 */
const sharePickerShell = (content: string, cancelLabel = "Отмена") =>
  sharePage(
    `<h1>Что показать участникам?</h1>
    <section class="grid">${content}</section>
    <footer><span></span><a href="share-cancel:1">${cancelLabel}</a></footer>
    <script>
      const hint = document.querySelector("footer span");
      const cardOf = ({ target }) => target.closest("[data-id]");
      document.onclick = (event) => {
        const card = cardOf(event);
        if (card) location.href = "share-pick:" + encodeURIComponent(card.dataset.id);
      };
      document.onmouseover = (event) => {
        const card = cardOf(event);
        hint.textContent = card ? [card.dataset.tip, card.dataset.kind].filter(Boolean).join(" — ") : "";
      };
    </script>`,
  );

/**
 * Takes its body unescaped too. Escape leads to the same address as the link to cancel, so on
 * every page the key and the link have one effect.
 */
const sharePage = (body: string) => `<!doctype html><html lang="ru"><meta charset="utf-8"><style>
    * { box-sizing: border-box; }
    body {
      display: flex; flex-direction: column; height: 100vh; margin: 0; user-select: none;
      font: 14px/1.45 "Inter", "Segoe UI", system-ui, "Noto Sans", sans-serif; color: #f1f3f8;
      background: ${ROOM_MAT_COLOR};
    }
    h1 { margin: 0; padding: 18px 20px 14px; font-size: 17px; font-weight: 600; }
    small { font-size: 12px; color: #9aa4bd; }
    section { flex: 1; min-height: 0; padding: 2px 20px 16px; overflow: auto; }
    .grid {
      display: grid; grid-template-columns: repeat(auto-fill, minmax(230px, 1fr)); gap: 14px; align-content: start;
    }
    p { grid-column: 1 / -1; margin: 72px 0; text-align: center; }
    button {
      display: grid; gap: 2px; min-width: 0; padding: 8px; border: 1px solid #26314d; border-radius: 10px;
      font: inherit; color: inherit; text-align: start; background: #121b33;
    }
    button:hover { border-color: ${ROOM_LINE_COLOR}; }
    div {
      display: grid; place-items: center; width: 100%; aspect-ratio: 16 / 9; margin-bottom: 6px; overflow: hidden;
      border-radius: 6px; text-align: center; color: #9aa4bd; background: #060b18;
    }
    img { width: 100%; height: 100%; object-fit: contain; }
    b { max-width: 480px; overflow: hidden; font-weight: 600; text-overflow: ellipsis; white-space: nowrap; }
    .chosen { display: flex; flex-direction: column; align-items: center; gap: 2px; }
    footer {
      display: flex; align-items: center; justify-content: end; gap: 10px; padding: 12px 20px;
      border-top: 1px solid #26314d;
    }
    footer span { flex: 1; overflow: hidden; color: #9aa4bd; text-overflow: ellipsis; white-space: nowrap; }
    a {
      padding: 8px 16px; border: 1px solid ${ROOM_LINE_COLOR}; border-radius: 8px; color: ${ROOM_LINE_COLOR};
      text-decoration: none; cursor: default;
    }
    a:hover { background: #ffffff14; }
    .primary { font-weight: 600; color: ${ROOM_MAT_COLOR}; background: ${ROOM_LINE_COLOR}; }
    .primary:hover { background: #c3c8d3; }
    :focus-visible { outline: 2px solid #a5b4fc; outline-offset: 2px; }
  </style>${body}<script>
    addEventListener("keydown", ({ key }) => {
      if (key === "Escape") location.href = "share-cancel:1";
    });
  </script></html>`;
