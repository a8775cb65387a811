/*
 * Draws the entries that do not depend on a section of the group: own documents, notifications,
 * settings, the user's profile and the application's version. Only the documents entry needs an
 * active group, and only the profile needs a signed-in user; the rest stays usable without either.
 * Navigation is left to the callbacks, while the update state comes from a hook here and is shared
 * by the version button and the chip next to it.
 */
import { formatUpdateVersion } from "../../domain/utils/appVersions.ts";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { HubIcon } from "../kit/HubIcon.tsx";
import { Icon } from "../kit/Icon.tsx";
import { RoleBadge } from "../kit/RoleBadge.tsx";
import type { User } from "../root/workspace.ts";
import { UpdateChip } from "../updates/UpdateChip.tsx";
import { useUpdates } from "../updates/useUpdates.ts";
import { BELL } from "./hubShapes.ts";
import { SidebarButton } from "./SidebarButton.tsx";
import "./HubFooter.css";

export type HubFooterProps = {
  /** The window's group. */
  active: string | null;
  /**
   * Null means that nobody is signed in: the profile button is disabled and says so. Otherwise the
   * name is shown with the email after it, or the email alone in its place.
   */
  user: User | null;
  /**
   * Above 0 the number is also put into hidden text for screen readers; 0 adds no such text.
   */
  unreadNotifications?: number;
  onOpenMyDocuments: () => void;
  onOpenNotifications: () => void;
  /**
   * Handed to the button as it is, so it receives the click event; it must not take a first
   * argument for something else. The same holds for onOpenUpdates.
   */
  onOpenSettings: () => void;
  onOpenProfile: () => void;
  onOpenUpdates: () => void;
};

/** The lower end of the sidebar: what belongs to the user and to the application. */
export function HubFooter({
  active,
  user,
  unreadNotifications = 0,
  onOpenMyDocuments,
  onOpenNotifications,
  onOpenSettings,
  onOpenProfile,
  onOpenUpdates,
}: HubFooterProps) {
  const updates = useUpdates();
  // Update state may be absent, hence the optional access. The whole version line, chip included,
  // appears only when there is both a state and a version text.
  const version = formatUpdateVersion(updates?.currentVersion, updates?.currentBuild);

  return (
    <div className="hub-footer">
      <SidebarButton
        icon={<Icon name="folderOpen" />}
        tip="Созданные и открытые на этом компьютере"
        lacksGroup={!active}
        onClick={() => onOpenMyDocuments()}
      >
        Мои документы
      </SidebarButton>
      <SidebarButton
        icon={<HubIcon d={BELL} />}
        tip="Что нового в ваших чатах и документах"
        count={unreadNotifications}
        onClick={() => onOpenNotifications()}
      >
        Уведомления
        {unreadNotifications > 0 && (
          <span className="visually-hidden">, непрочитанных: {unreadNotifications}</span>
        )}
      </SidebarButton>
      <SidebarButton
        icon={<Icon name="settings" />}
        tip="Оформление, размер текста и обновления приложения"
        onClick={onOpenSettings}
      >
        Настройки
      </SidebarButton>
      <button
        type="button"
        className="hub-user"
        title={user ? "Мой профиль" : "Вход не выполнен"}
        disabled={!user}
        onClick={() => onOpenProfile()}
      >
        <Avatar name={user?.name} email={user?.email} color={user ? undefined : "var(--pressed)"} />
        <span className="hub-user-text">
          <span className="hub-user-name">
            <b className="ellipsis">{user?.name || user?.email || "Вход не выполнен"}</b>
            {user?.name && user.email && <span className="note ellipsis">{user.email}</span>}
          </span>
          {user && <RoleBadge role={user.role} isAdmin={user.is_admin} />}
        </span>
      </button>
      {updates && version && (
        <div className="hub-version">
          <button
            type="button"
            aria-label={`Обновления приложения, ${version}`}
            title="Версия, обновления и история сборок"
            onClick={onOpenUpdates}
          >
            {version}
          </button>
          <UpdateChip updates={updates} />
        </div>
      )}
    </div>
  );
}
