import type { ReactNode } from "react";
import { EmptyState } from "../controls/EmptyState.tsx";

type Props = {
  search: string;
  /** Another way to what was searched for. */
  action?: ReactNode;
};

/** Takes the place of a list that has nothing for a search. */
export function NothingFound({ search, action }: Props) {
  return (
    <EmptyState icon="search" action={action}>
      <b>Ничего не найдено</b>
      <br />
      По запросу «{search}» ничего не совпало
    </EmptyState>
  );
}
