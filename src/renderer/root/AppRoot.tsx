import { EmptyState } from "../kit/controls/EmptyState.tsx";

export function AppRoot() {
  return <EmptyState>Korvan</EmptyState>;
}
