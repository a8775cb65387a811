/*
 * Holds the icon and the words for each kind of access to a dialog. As a `Record` over
 * `DialogAccess` it must be complete: a new kind without its words does not compile.
 */
import type { DialogAccess } from "../../domain/utils/chat.ts";
import type { IconName } from "../kit/Icon.tsx";

/**
 * `label` and `choice` may differ: a dialog open by link reads "Доступен по ссылке" in its row and
 * "По ссылке" where it is chosen.
 */
type AccessWords = { icon: IconName; label: string; choice: string; hint: string };

/** Who may read a dialog: how its row says it, how it is chosen, and what that means. */
export const ACCESS_WORDS: Record<DialogAccess, AccessWords> = {
  group_members: {
    icon: "users",
    label: "Все участники группы",
    choice: "Все участники группы",
    hint: "Любой вошедший участник этой группы может просматривать это",
  },
  link: {
    icon: "link2",
    label: "Доступен по ссылке",
    choice: "По ссылке",
    hint: "Только те, у кого есть ссылка, могут просматривать это",
  },
  public: {
    icon: "globe",
    label: "Виден в интернете",
    choice: "Публичный",
    hint: "Видно всем, включая анонимных посетителей",
  },
  invitation_only: {
    icon: "lock",
    label: "Только по приглашению",
    choice: "Только по приглашению",
    hint: "Только владелец и добавленные ниже зрители могут просматривать это",
  },
};
