import type { DialogAccess } from "../../domain/utils/chat.ts";
import type { IconName } from "../kit/Icon.tsx";

type AccessWords = { icon: IconName; label: string; choice: string };

/** Who may read a dialog: how its row says it, and how it is chosen. */
export const ACCESS_WORDS: Record<DialogAccess, AccessWords> = {
  group_members: { icon: "users", label: "Все участники группы", choice: "Все участники группы" },
  link: { icon: "link2", label: "Доступен по ссылке", choice: "По ссылке" },
  public: { icon: "globe", label: "Виден в интернете", choice: "Публичный" },
  invitation_only: { icon: "lock", label: "Только по приглашению", choice: "Только по приглашению" },
};
