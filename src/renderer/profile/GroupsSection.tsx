/*
 * Draws the connected groups as a table, or a sentence when there are none. It keeps no state:
 * changing the login is handed to the parent through `onRelogin`, with the whole entry of the
 * group.
 */
import type { GroupListEntry } from "../../domain/services/groups/GroupManager.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ProfileSection } from "./ProfileSection.tsx";

type Props = { groups: GroupListEntry[]; onRelogin: (group: GroupListEntry) => void };

/**
 * The badge and the button depend on the same `is_active`, so a login can be changed here only for
 * an active group. `short_name` is the row's key and also stands in for an empty `display_name`.
 */
export function GroupsSection({ groups, onRelogin }: Props) {
  return (
    <ProfileSection title="Мои группы" subtitle="Подключённые входы приложения">
      {groups.length === 0 ? (
        <p>Пока нет подключённых групп</p>
      ) : (
        <table className="profile-table">
          <thead>
            <tr>
              <th>Название</th>
              <th>Короткое имя</th>
              <td />
              <td />
            </tr>
          </thead>
          <tbody>
            {groups.map((group) => (
              <tr key={group.short_name}>
                <td>{group.display_name || group.short_name}</td>
                <td>{group.short_name}</td>
                <td>{group.is_active && <Badge tone="success">Активна</Badge>}</td>
                <td>
                  {group.is_active && (
                    <Button tone="ghost" small onClick={() => onRelogin(group)}>
                      Сменить вход
                    </Button>
                  )}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </ProfileSection>
  );
}
