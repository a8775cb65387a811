/*
 * Lays out the controls above the document list: search, refresh, archive menu, status filter and
 * order. It keeps no state of its own; values come in through the props and every change goes back
 * out through a callback, so the owner decides what the list shows. Both selects share `Choice`,
 * which works on pairs of a code and its words.
 */
import type { ReactNode } from "react";
import type { DocumentProcessingSnapshot } from "../../domain/utils/documentStage.ts";
import { Select } from "../kit/controls/Field.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { DocumentSearch } from "./DocumentSearch.tsx";
import type { DocumentQuery } from "./useDocumentList.ts";
import "./DocumentTools.css";

type SortBy = DocumentQuery["sortBy"];

type Props = {
  search: string;
  onSearch: (text: string) => void;
  /**
   * A code from `STATUSES`; the empty string stands for no filter.
   */
  statusFilter: string;
  onStatusFilter: (status: string) => void;
  sortBy: SortBy;
  onSortBy: (sortBy: SortBy) => void;
  processing: DocumentProcessingSnapshot | undefined;
  onOpenDocument: (id: number) => void;
  onRefresh: () => void;
  /** What else can be done with all documents. */
  archive: ReactNode;
  /** How new ones come. */
  children?: ReactNode;
};

/** Finds documents in the list below, and brings new ones into it. */
export function DocumentTools(props: Props) {
  return (
    <div className="document-tools">
      <DocumentSearch
        value={props.search}
        onChange={props.onSearch}
        processing={props.processing}
        onOpenDocument={props.onOpenDocument}
      />
      <IconButton
        icon="refreshCw"
        label="Обновить список"
        title="Сверить список с сервером: подтянуть новые документы и статусы обработки"
        onClick={props.onRefresh}
      />
      {props.archive}
      <Choice
        label="Фильтр по статусу обработки"
        title="Показать документы только с этим статусом обработки"
        options={STATUSES}
        value={props.statusFilter}
        onChange={props.onStatusFilter}
      />
      <Choice
        label="Сортировка документов"
        title="Порядок документов в списке"
        options={ORDERS}
        value={props.sortBy}
        onChange={props.onSortBy}
      />
      {props.children}
    </div>
  );
}

// The codes are those of the server, which alone can filter and sort by them.

const STATUSES: [code: string, words: string][] = [
  ["", "Все статусы"],
  ["processed", "Готов"],
  ["waiting_for_gav", "ИИ изучает документ"],
  ["processing", "Обрабатывается"],
  ["pending", "В очереди"],
  ["failed", "Ошибка"],
  ["embedding_only", "Не полностью обработан"],
];

/**
 * Typed by `SortBy`, so a code that the query doesn't know fails to compile, whereas the status
 * codes are plain strings.
 */
const ORDERS: [SortBy, words: string][] = [
  ["", "Сначала новые"],
  ["processing_status_at", "Сначала с недавней обработкой"],
  ["title", "По названию"],
];

type ChoiceProps<Value> = {
  label: string;
  title: string;
  options: [Value, words: string][];
  value: Value;
  onChange: (value: Value) => void;
};

/**
 * Generic over the codes, so that `onChange` hands back the narrow type of the options and the
 * caller needs no cast.
 */
function Choice<Value extends string>({ label, title, options, value, onChange }: ChoiceProps<Value>) {
  return (
    <Select
      aria-label={label}
      title={title}
      value={value}
      onChange={({ target }) => {
        // Goes by position, because `target.value` would be just a string. Choosing the third
        // order gives index 2 and so "title". This holds as long as the options are rendered in
        // the order of the array, with none put before them.
        const chosen = options[target.selectedIndex];
        // With nothing selected the index is -1, which finds no pair, and no change is reported.
        if (chosen) onChange(chosen[0]);
      }}
    >
      {options.map(([value, words]) => (
        <option key={value} value={value}>
          {words}
        </option>
      ))}
    </Select>
  );
}
