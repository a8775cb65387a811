/*
 * Draws the row of controls above the conference list: tabs with counts, the moderator chip,
 * whatever the parent passes as children, and the sort order. It keeps no state: each value comes
 * in through props and each choice goes back through a callback, so the parent decides what the
 * list shows.
 */
import type { ReactNode } from "react";
import type { ConferenceFilter, ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { Chip } from "../kit/controls/Chip.tsx";
import { Select } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { ConferenceSortOptions } from "./conferenceChoices.ts";
import { type ConferenceTabValue, countedTabs } from "./conferenceTabs.ts";
import type { useLedOnly } from "./useLedOnly.ts";
import "./ConferenceFilters.css";

type SortBy = ConferenceFilter["sortBy"];

/**
 * The tabs are counted from conferences, so it has to be the list before a tab is applied. With
 * the chosen tab's rows alone, the other counts would be wrong.
 */
type Props = {
  /** All that the tabs choose from. */
  conferences: ConferenceRow[];
  tab: ConferenceTabValue;
  onTab: (tab: ConferenceTabValue) => void;
  /**
   * Taken whole from the hook's return type. While isKnown is false the chip is disabled and its
   * title asks for a refresh.
   */
  led: ReturnType<typeof useLedOnly>;
  sortBy: SortBy;
  onSortBy: (sortBy: SortBy) => void;
  /** How the list stands to the server. */
  children: ReactNode;
};

/** Which conferences the list below shows, and in what order. */
export function ConferenceFilters({ conferences, tab, onTab, led, sortBy, onSortBy, children }: Props) {
  // The sort handler finds its value by selectedIndex, which works because the options are drawn
  // from ConferenceSortOptions in the same order, with nothing before them.
  return (
    <div className="conference-filters">
      <Segments
        tabs
        label="Какие видеоконференции показать"
        options={countedTabs(conferences)}
        value={tab}
        onChange={onTab}
      />
      <Chip
        selected={led.isOn}
        disabled={!led.isKnown}
        title={
          led.isKnown
            ? "Видеоконференции, где вы модератор: создали вы или вас назначили"
            : "Профиль ещё не синхронизирован — обновите список"
        }
        onClick={led.toggle}
      >
        Я модератор
      </Chip>
      {children}
      <Select
        aria-label="Сортировка списка"
        title="Порядок списка видеоконференций"
        value={sortBy}
        onChange={({ target }) => onSortBy(ConferenceSortOptions[target.selectedIndex]?.value)}
      >
        {ConferenceSortOptions.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </Select>
    </div>
  );
}
