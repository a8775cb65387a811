import { AlreadyOpenModal } from "../kit/AlreadyOpenModal.tsx";
import { focusAppWindow } from "../lib/desktopBridge.ts";
import { ConferenceJoinModal, GraphInfoModal, NotificationsModal } from "../screens.tsx";
import type { Parts } from "./createParts.ts";
import type { Workspace } from "./workspace.ts";

export type OpenModal = "graphInfo" | "notifications" | null;

type Props = {
  parts: Parts;
  workspace: Workspace;
  openModal: OpenModal;
  onClose: () => void;
};

/** The dialogs that belong to the window and not to one of its tabs. */
export function RootModals({ parts, workspace, openModal, onClose }: Props) {
  const { joinLink, openElsewhere } = workspace;
  const closeElsewhere = () => parts.workspace.change((old) => ({ ...old, openElsewhere: null }));

  return (
    <>
      {openModal === "graphInfo" && <GraphInfoModal onClose={onClose} />}
      <NotificationsModal
        visible={openModal === "notifications"}
        onClose={onClose}
        onNavigate={parts.links.openRoute}
      />
      <ConferenceJoinModal
        open={joinLink !== null}
        initialUrl={joinLink}
        onClose={() => parts.workspace.change((old) => ({ ...old, joinLink: null }))}
      />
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
            closeElsewhere();
          }}
          secondaryLabel="Открыть здесь"
          onSecondary={() => {
            parts.navigation.navigate(openElsewhere.view);
            closeElsewhere();
          }}
          onClose={closeElsewhere}
        />
      )}
    </>
  );
}
