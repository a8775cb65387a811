import type { ReactNode } from "react";
import { EmptyState } from "../controls/EmptyState.tsx";
import { Said } from "../Said.tsx";

type Props = {
  search: string;
  /** Another way to what was searched for. */
  action?: ReactNode;
};

/** Takes the place of a list that has nothing for a search. */
export function NothingFound({ search, action }: Props) {
  return (
    <EmptyState icon="search" action={action}>
      <b>
        <Said key={search}>Ничего не найдено</Said>
      </b>
      <br />
      По запросу «{search}» ничего не совпало
    </EmptyState>
  );
}
