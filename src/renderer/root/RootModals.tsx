/*
 * Shows the dialogs of the window from two sources. Which of the three menu dialogs is open is
 * state of the parent, given as openModal, while the invitation and the "open elsewhere" question
 * stand as fields in the workspace store. Each kind is closed where it is kept: through onClose,
 * or by setting its field to null.
 */
import { GraphInfoModal } from "../chat/GraphInfoModal.tsx";
import { GraphSearchScreen } from "../chat/GraphSearchScreen.tsx";
import { ConferenceJoinModal } from "../conferences/ConferenceJoinModal.tsx";
import { AlreadyOpenModal } from "../kit/AlreadyOpenModal.tsx";
import { focusAppWindow } from "../lib/desktopBridge.ts";
import { NotificationsModal } from "../push/NotificationsModal.tsx";
import type { Controllers } from "./createControllers.ts";
import { type Workspace, windowGroup } from "./workspace.ts";

/**
 * One value for three dialogs, so at most one of them is open. The two from the store do not count
 * here and can stand beside it.
 */
export type OpenModal = "graphInfo" | "graphSearch" | "notifications" | null;

type Props = {
  controllers: Controllers;
  workspace: Workspace;
  openModal: OpenModal;
  /**
   * Closes only what openModal names; it does not touch joinLink or openElsewhere.
   */
  onClose: () => void;
};

/** The dialogs that belong to the window and not to one of its tabs. */
export function RootModals({ controllers, workspace, openModal, onClose }: Props) {
  const { joinLink, openElsewhere } = workspace;
  const group = windowGroup(workspace);
  const closeElsewhere = () => controllers.workspace.change((old) => ({ ...old, openElsewhere: null }));

  return (
    <>
      {/* What they have found belongs to one group. */}
      {openModal === "graphInfo" && <GraphInfoModal key={group} onClose={onClose} />}
      {openModal === "graphSearch" && <GraphSearchScreen key={group} onClose={onClose} />}
      <NotificationsModal
        visible={openModal === "notifications"}
        onClose={onClose}
        onOpenLink={controllers.links.openNotificationLink}
      />
      {joinLink !== null && (
        <ConferenceJoinModal
          key={`${group} ${joinLink}`}
          initialUrl={joinLink}
          onClose={() => controllers.workspace.change((old) => ({ ...old, joinLink: null }))}
        />
      )}
      {openElsewhere && (
        <AlreadyOpenModal
          icon={openElsewhere.view.name === "dialogs" ? "messageSquare" : "externalLink"}
          title="Открыто в отдельном окне"
          text={`Эта страница уже открыта в отдельном окне приложения${
            openElsewhere.title && ` («${openElsewhere.title}»)`
          }. Перейдите к нему — или откройте страницу здесь.`}
          actionLabel="Перейти к окну"
          onAction={() => {
            // The window may have closed meanwhile.
            focusAppWindow(openElsewhere.windowId).catch(() => {});
            // Does not wait for the other window: the question goes away whether or not that
            // window could be brought forward.
            closeElsewhere();
          }}
          secondaryLabel="Открыть здесь"
          onSecondary={() => {
            // The view comes from the render that drew the button, so clearing the field
            // afterwards does not affect it.
            controllers.navigation.navigate(openElsewhere.view);
            closeElsewhere();
          }}
          onClose={closeElsewhere}
        />
      )}
    </>
  );
}
