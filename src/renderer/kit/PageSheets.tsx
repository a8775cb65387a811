import { type DragEvent, type MouseEvent, memo, type ReactNode, useState } from "react";
import { flushSync } from "react-dom";
import { AT_WORK } from "./controls/atWork.ts";
import { Badge } from "./controls/Badge.tsx";
import { IconButton } from "./controls/IconButton.tsx";
import { Icon, type IconName } from "./Icon.tsx";
import "./PageSheets.css";

type SheetLook = {
  /** The address of the picture; while there is none, the icon stands for it. */
  picture: string | null;
  /** Why there will be none; it takes the place of the icon. */
  failure?: string;
  icon?: IconName;
  /** The file that the page comes from. */
  name?: string;
  /** 0, 90, 180 or 270 degrees to the right. */
  rotation: number;
};

type Sheet = SheetLook & { key: string };

type Actions = {
  /** Takes the sheet out at one place and puts it in at the other. */
  onMove: (from: number, to: number) => void;
  onTurn: (index: number) => void;
  onRemove: (index: number) => void;
  onOpen: (index: number) => void;
};

type Props = Actions & {
  sheets: readonly Sheet[];
  disabled?: boolean;
  /** After the last sheet: asks for new ones where they will land. */
  children?: ReactNode;
};

/** Pages that lie like sheets on a desk: they can be put in order, turned and taken away. */
export function PageSheets({ sheets, disabled = false, children, ...actions }: Props) {
  const [lifted, setLifted] = useState<number | null>(null);
  const [target, setTarget] = useState<number | null>(null);

  const takesAt = (index: number) => ({
    onDragOver(event: DragEvent) {
      // Files and texts from elsewhere can't be put between the sheets.
      if (lifted === null) return;
      event.preventDefault();
      event.stopPropagation();
      setTarget(index);
    },
    onDrop(event: DragEvent) {
      if (lifted === null) return;
      event.preventDefault();
      event.stopPropagation();
      if (lifted !== index) actions.onMove(lifted, index);
    },
  });

  return (
    // What is put beside the sheets lands behind the last.
    <ol
      className="page-sheets"
      {...takesAt(sheets.length - 1)}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setTarget(null);
      }}
    >
      {sheets.map(({ key, ...look }, index) => (
        <li
          key={key}
          className={`page-sheet${index === lifted ? " lifted" : ""}${index === target ? landing(lifted, index) : ""}`}
          draggable={!disabled}
          onDragStart={(event) => {
            event.dataTransfer.effectAllowed = "move";
            // The hand takes a picture of the sheet as it is now, so it may pale only after that.
            setTimeout(() => setLifted(index));
          }}
          {...takesAt(index)}
          onDragEnd={() => {
            setLifted(null);
            setTarget(null);
          }}
        >
          <SheetContent
            {...look}
            index={index}
            isLast={index === sheets.length - 1}
            disabled={disabled}
            {...actions}
          />
        </li>
      ))}
      {children && <li>{children}</li>}
    </ol>
  );
}

/** A sheet that comes from further up is put behind the one it is dropped on. */
function landing(from: number | null, to: number) {
  if (from === null || from === to) return "";
  return from < to ? " lands-after" : " lands-before";
}

type ContentProps = Actions & SheetLook & { index: number; isLast: boolean; disabled: boolean };

// Of hundreds of pages, the picture of one arrives at a time.
const SheetContent = memo((props: ContentProps) => {
  const { picture, failure, icon = "file", name, rotation, index, isLast, disabled } = props;
  const { onMove, onTurn, onRemove, onOpen } = props;
  const page = `Страница ${index + 1}`;

  function move(event: MouseEvent<HTMLButtonElement>, to: number) {
    const button = event.currentTarget;
    flushSync(() => onMove(index, to));
    // The sheet has changed its place on the page, and lost the focus with it. At the end of the way the button is off.
    if (button.disabled) button.closest("li")?.querySelector("button")?.focus();
    else button.focus();
  }

  function remove({ currentTarget }: MouseEvent<HTMLButtonElement>) {
    const sheets = currentTarget.closest("ol");
    flushSync(() => onRemove(index));
    // It has the place of the one that took the focus along, and stays under the hand.
    sheets?.children[index]?.querySelector("button")?.focus({ preventScroll: true });
  }

  return (
    <>
      <button
        type="button"
        className="page-sheet-picture"
        aria-label={page}
        aria-description={picture ? undefined : failure}
        disabled={disabled}
        onClick={() => onOpen(index)}
      >
        {picture ? (
          <img
            className={rotation % 180 === 90 ? "sideways" : undefined}
            src={picture}
            alt=""
            draggable={false}
            style={{ rotate: `${rotation}deg` }}
          />
        ) : failure ? (
          <span className="page-sheet-failure">{failure}</span>
        ) : (
          <Icon name={icon} size={28} />
        )}
      </button>
      {rotation !== 0 && (
        <span className="page-sheet-turn">
          <Badge>{rotation}°</Badge>
        </span>
      )}
      <span className="page-sheet-caption">
        <b>{index + 1}</b>
        <span className="ellipsis">{name}</span>
      </span>
      <fieldset className="page-sheet-commands" aria-label={page}>
        <IconButton
          icon="chevronLeft"
          label="Сдвинуть назад"
          disabled={disabled || index === 0}
          onClick={(event) => move(event, index - 1)}
        />
        <IconButton icon="rotateCw" label="Повернуть" disabled={disabled} onClick={() => onTurn(index)} />
        <IconButton icon="zoomIn" label="Показать крупно" disabled={disabled} onClick={() => onOpen(index)} />
        <IconButton icon="trash2" label="Убрать" disabled={disabled} onClick={remove} />
        <IconButton
          icon="chevronRight"
          label="Сдвинуть вперёд"
          disabled={disabled || isLast}
          onClick={(event) => move(event, index + 1)}
        />
      </fieldset>
    </>
  );
});

type AddProps = { busy?: boolean; disabled?: boolean; onClick: () => void; children: ReactNode };

/** The empty place after the last sheet. */
export function AddSheets({ busy = false, disabled, onClick, children }: AddProps) {
  return (
    <button
      type="button"
      className="page-sheets-add"
      disabled={disabled}
      onClick={onClick}
      {...(busy && AT_WORK)}
    >
      <Icon name={busy ? "loaderCircle" : "imagePlus"} size={20} className={busy ? "spin" : undefined} />
      {children}
    </button>
  );
}
