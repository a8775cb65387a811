import { failureText, isBarred } from "../../src/domain/utils/humanizeError.ts";
import type { SiteQuestion } from "../desktop/DesktopShell.ts";
import { ROOM_FRAME_LINE, ROOM_LINE_COLOR, ROOM_MAT_COLOR } from "./roomGeometry.ts";

/** What a room says in the place of its page, or asks over it. */
type RoomDialog = {
  title: string;
  subtitle?: string;
  buttons?: { label: string; answer: "stay" | "leave" | "ok"; primary?: boolean }[];
};

export type Notice = { title: string; subtitle: string };

export function unopenedNotice(failure: Error): Notice {
  if (failure.name === "FileAddress") {
    return {
      title: "Файл сохраняется",
      subtitle: "Он появится в папке «Загрузки». Это окно закроется автоматически",
    };
  }
  return {
    title: "Видеоконференция не открылась",
    subtitle: isBarred(failure)
      ? failureText(failure)
      : "Сервер видеосвязи не отвечает — попробуйте ещё раз через минуту",
  };
}

/** So long a closing room tells why it closes. */
export const ROOM_NOTICE_MS = 1200;
/** Nobody expects this one, so it takes longer to read. */
export const UNOPENED_NOTICE_MS = 8000;
/** So long the end of a meeting may be read before its window closes by itself. */
export const ENDED_AUTO_MS = 5000;

/** Fits the pages below and a dialog over the page of a meeting alike. */
const DIALOG_STYLE = `
  main {
    position: fixed; inset: 0; box-sizing: border-box; padding: 24px;
    display: flex; flex-direction: column; align-items: center; justify-content: center; gap: 10px;
    font: 14px/1.5 "Inter", "Segoe UI", system-ui, "Noto Sans", sans-serif; text-align: center;
    color: #f1f3f8; background: ${ROOM_MAT_COLOR}; user-select: none;
  }
  h1 { margin: 0; font-size: 22px; font-weight: 600; line-height: 1.3; text-wrap: balance; }
  p { margin: 0; color: #9aa4bd; }
  footer { display: flex; flex-wrap: wrap; justify-content: center; gap: 10px; margin-top: 14px; }
  button {
    height: 38px; padding: 0 20px; border: 1px solid ${ROOM_LINE_COLOR}; border-radius: 8px;
    font: inherit; color: ${ROOM_LINE_COLOR}; background: transparent;
  }
  button:hover { background: #ffffff14; }
  .primary { font-weight: 600; color: ${ROOM_MAT_COLOR}; background: ${ROOM_LINE_COLOR}; }
  .primary:hover { background: #c3c8d3; }
  button:focus-visible { outline: 2px solid #a5b4fc; outline-offset: 2px; }`;

export const LEAVE_DIALOG = leaveDialog({
  title: "Вы хотите покинуть видеоконференцию?",
  subtitle: "Видеоконференция ещё идёт — вы сможете вернуться в любой момент",
  leave: "Покинуть",
});

export const LEAVE_ROOM_DIALOG = leaveDialog({
  title: "Выйти из комнаты?",
  subtitle: "Вернётесь в общую видеоконференцию",
  leave: "Выйти из комнаты",
});

const ENDED_DIALOG: RoomDialog = {
  title: "Видеоконференция завершена",
  subtitle: "Окно закроется автоматически",
  buttons: [{ label: "ОК", answer: "ok", primary: true }],
};

const ENTITIES: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

export const escapeHtml = (value: unknown) =>
  String(value ?? "").replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);

export const pageUrl = (html: string) => `data:text/html;charset=utf-8,${encodeURIComponent(html)}`;

/** The frame around a room, for a desktop whose windows hold several pages. */
export const matViewUrl = () =>
  pageUrl(`<!doctype html><style>
    body { position: fixed; inset: 0; margin: 0; background: ${ROOM_MAT_COLOR}; }
    body { border: ${ROOM_FRAME_LINE}px solid ${ROOM_LINE_COLOR}; }
  </style><body>`);

export const roomNoticeUrl = (title: string, subtitle: string) => roomDialogUrl({ title, subtitle });
export const leaveConfirmUrl = () => roomDialogUrl(LEAVE_DIALOG);
export const leaveRoomConfirmUrl = () => roomDialogUrl(LEAVE_ROOM_DIALOG);
export const endedNoticeUrl = () => roomDialogUrl(ENDED_DIALOG);

/** Waits in a page with buttons for the answer of the user. */
export const DIALOG_ANSWER_JS = "new Promise((resolve) => { globalThis.__korvanRoomDialog = resolve; })";

const roomDialogUrl = (dialog: RoomDialog) => pageUrl(roomDialogHtml(dialog));

function leaveDialog({ leave, ...texts }: { title: string; subtitle: string; leave: string }) {
  return {
    ...texts,
    style: DIALOG_STYLE,
    buttons: [
      { label: "Остаться", answer: "stay", primary: true },
      { label: leave, answer: "leave" },
    ],
  } satisfies RoomDialog & SiteQuestion;
}

function roomDialogHtml({ title, subtitle, buttons = [] }: RoomDialog) {
  const row = buttons.map(({ label, answer, primary }) => {
    // The answer brings double quotes along, so the attribute has single ones.
    const call = `__korvanRoomDialog(${JSON.stringify(answer)})`;
    return `<button${primary ? ' class="primary" autofocus' : ""} onclick='${call}'>${escapeHtml(label)}</button>`;
  });
  return `<!doctype html><html lang="ru"><meta charset="utf-8"><title>${escapeHtml(title)}</title>
    <style>html { background: ${ROOM_MAT_COLOR}; }${DIALOG_STYLE}</style><main>
    <h1>${escapeHtml(title)}</h1>
    ${subtitle ? `<p>${escapeHtml(subtitle)}</p>` : ""}
    ${row.length > 0 ? `<footer>${row.join("")}</footer>` : ""}
    </main></html>`;
}
