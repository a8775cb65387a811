import { EmptyState } from "../controls/EmptyState.tsx";

/** Takes the place of a list that has nothing for a search. */
export function NothingFound({ search }: { search: string }) {
  return (
    <EmptyState icon="search">
      <b>Ничего не найдено</b>
      <br />
      По запросу «{search}» ничего не совпало
    </EmptyState>
  );
}
