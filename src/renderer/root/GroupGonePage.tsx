import { EmptyState } from "../kit/controls/EmptyState.tsx";
import "./GroupGonePage.css";

/** In place of the screens of a window whose group was forgotten. */
export function GroupGonePage({ group }: { group: string }) {
  return (
    <main className="group-gone">
      <h1>Группа «{group}» отключена</h1>
      <EmptyState>
        Это окно закреплено за группой, которой больше нет в приложении. Закройте окно — вкладка вернётся в
        главное окно.
      </EmptyState>
    </main>
  );
}
