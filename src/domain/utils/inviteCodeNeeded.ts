/** By this the form learns that it has to ask for the code. */
export const INVITE_CODE_NEEDED =
  "Регистрация в этой группе — только по коду приглашения. Получите его у администратора группы.";
