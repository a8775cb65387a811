/*
 * Lays out a row of optional ways out of a section: chats, documents, an address bar, the profile
 * and the groups. A caller switches a button on by passing its callback, while the profile button
 * depends on `openViewTab` alone. All three `attach` calls come from one hook call, so they share
 * the single `menuNode` at the end of the row.
 */
import { AddressBar } from "../kit/AddressBar.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Tip } from "../kit/Tip.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { GroupsHomeButton } from "./GroupsHomeButton.tsx";
import type { OpenViewTab } from "./OpenViewTab.ts";
import "./SectionNavBar.css";

/**
 * Everything here is optional; what is left out removes its button or is passed on as undefined.
 */
type Props = {
  onOpenChat?: () => void;
  onOpenDocuments?: () => void;
  onHome?: () => void;
  /** The section is the documents themselves: no way leads there. */
  documentsActive?: boolean;
  /**
   * It adds the second way of opening to the chat and documents buttons. For the profile it is the
   * only way, so that button is missing without it.
   */
  openViewTab?: OpenViewTab;
  /**
   * The three address parts go to `AddressBar` unchanged.
   */
  addressGroup?: string | null;
  addressSection?: string | null;
  addressId?: string | number | null;
};

/** The ways that every section is given. */
export type SectionWays = Pick<Props, "onOpenChat" | "onOpenDocuments" | "onHome" | "openViewTab">;

/** The right side of a section's header: the ways to the other sections and back to the groups. */
export function SectionNavBar({
  onOpenChat,
  onOpenDocuments,
  onHome,
  documentsActive = false,
  openViewTab,
  addressGroup,
  addressSection,
  addressId,
}: Props) {
  // In the functions given to `attach`, `options` is spread last, so a title or `sectionFrom` in
  // it would win over the default written before it.
  const { attach, menuNode } = useOpenInNewTab();

  return (
    <div className="section-nav">
      {onOpenChat && (
        <Tip text="Перейти к чатам с ИИ, не закрывая этот раздел">
          <Button
            tone="ghost"
            icon="messageSquare"
            {...attach(
              onOpenChat,
              openViewTab && ((options) => openViewTab({ name: "dialogs" }, { title: "Чаты", ...options })),
            )}
          >
            AI-помощник
          </Button>
        </Tip>
      )}
      {onOpenDocuments && !documentsActive && (
        <Tip text="Перейти к списку документов группы">
          <Button
            tone="ghost"
            icon="fileText"
            {...attach(
              onOpenDocuments,
              openViewTab &&
                ((options) => openViewTab({ name: "documents" }, { title: "Документы", ...options })),
            )}
          >
            Документы
          </Button>
        </Tip>
      )}
      <AddressBar group={addressGroup} section={addressSection} id={addressId} />
      {openViewTab && (
        <Tip text="Профиль">
          <IconButton
            icon="user"
            label="Профиль"
            title={undefined}
            {...attach(
              () => openViewTab({ name: "profile" }, { sectionFrom: "hub" }),
              (options) => openViewTab({ name: "profile" }, { sectionFrom: "hub", ...options }),
            )}
          />
        </Tip>
      )}
      <GroupsHomeButton onHome={onHome} />
      {menuNode}
    </div>
  );
}
