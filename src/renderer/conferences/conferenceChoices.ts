/*
 * Holds the option tables for the conference form and list: a value for the code, a Russian label
 * for the user and mostly a hint. `as const` keeps the values as literal types, so other code can
 * derive its types from them. SelfPushSetting does so: a fourth self-push option would not compile
 * there until its records cover it. Not every value is stored as it stands. "once" and "recurring"
 * both become "scheduled", told apart by the repetition rule, and "inherit" is sent as null.
 * Renaming a value therefore means following it through the code that converts it.
 */
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";

// What can be chosen about a conference and in their list. A hint says what the choice means.

export const ConferenceAccessLevels = [
  {
    value: "link",
    label: "По ссылке",
    hint: "Войдёт любой по ссылке — без аккаунта",
    about:
      "Видеоконференцию видно участникам группы в списке, а войти по ссылке-приглашению может любой человек — даже без аккаунта, в браузере. Ссылку можно переслать в мессенджере. Дополнительно можно задать пароль для гостей, чтобы ссылку не применяли посторонние.",
  },
  {
    value: "public",
    label: "Публичная",
    hint: "Открытая видеоконференция — видна всем",
    about:
      "Самый открытый вариант: видеоконференция показывается на странице группы, и войти может кто угодно — по ссылке без аккаунта или из приложения. Подходит для открытых лекций и вебинаров.",
  },
  {
    value: "group_members",
    label: "Для группы",
    hint: "Только участники группы; ссылка не работает",
    about:
      "Войти могут только участники вашей группы — из приложения по кнопке «Войти». Ссылка-приглашение не работает: посторонние и гости без аккаунта не попадут, даже если увидят ссылку.",
  },
  {
    value: "invitation_only",
    label: "По приглашению",
    hint: "Только вы и список «Участники»; ссылка не работает",
    about:
      "Закрытая видеоконференция: войдут только вы и люди, которых вы добавите в список «Участники» этой видеоконференции. Остальные участники группы видеоконференцию в списке не увидят, а ссылка-приглашение работать не будет — вход только из приложения по приглашению.",
  },
] as const;

/** At the others an invite link lets nobody in. */
export const GuestLinkAccessLevels: readonly ConferenceRow["access_level"][] = ["link", "public"];

/** The first two are stored as "scheduled", without or with a rule of repetition. */
export const ConferenceScheduleKinds = [
  {
    value: "once",
    label: "Разовая",
    hint: "Одна видеоконференция в назначенное время: укажите дату начала и длительность. Когда закончится — повторов не будет.",
  },
  {
    value: "recurring",
    label: "Повторяется",
    hint: "Серия видеоконференций по расписанию: выберите частоту и дни недели (например, каждый вторник в 10:00). Укажите дату первой видеоконференции.",
  },
  {
    value: "persistent",
    label: "Постоянная",
    hint: "Комната открыта всегда — без даты и расписания. Зайти можно в любой момент, подходит для рабочей комнаты команды.",
  },
] as const;

/**
 * The form copies the recording mode from the row and back without converting it, so these values
 * must be the very ones the row uses. A new conference begins with "possible", which therefore has
 * to stay among them.
 */
export const ConferenceRecordingModes = [
  {
    value: "possible",
    label: "Возможны",
    hint: "Решение о записи принимают на самой видеоконференции",
  },
  {
    value: "always_on",
    label: "Всегда",
    hint: "Видеоконференция записывается автоматически с начала до конца",
  },
  { value: "off", label: "Выключены", hint: "Запись вести нельзя" },
] as const;

/**
 * The form holds this choice as the boolean `notifiesOnStart`, so "on" and "off" have to be
 * converted in both directions where the two meet. A row with null in `notify_on_start` counts as
 * off.
 */
export const ConferenceStartNoticeOptions = [
  { value: "off", label: "Выключено", hint: "Участникам не придёт уведомление о начале видеоконференции" },
  { value: "on", label: "Включено", hint: "Участникам придёт уведомление, когда видеоконференция начнётся" },
] as const;

/** Whether the user is told of the start of a conference that he has started himself. */
export const ConferenceSelfPushOptions = [
  {
    value: "inherit",
    label: "По умолчанию",
    hint: "Берётся настройка группы, а если её нет — общая для всех групп",
  },
  { value: "on", label: "Показывать", hint: "Пуш придёт, даже если видеоконференцию запустили вы сами" },
  { value: "off", label: "Скрыть", hint: "Пуш о запуске этой видеоконференции вам не придёт" },
] as const;

/** `key` names the counter of a tab. */
export const ConferenceStatusTabs = [
  { value: "", label: "Все", key: "all", hint: "Показать все видеоконференции" },
  {
    value: "live",
    label: "Идут",
    key: "live",
    hint: "Только видеоконференции, которые идут прямо сейчас",
  },
  {
    value: "persistent",
    label: "Постоянные",
    key: "persistent",
    hint: "Только постоянные видеоконференции — вход круглосуточно",
  },
  { value: "upcoming", label: "Скоро", key: "upcoming", hint: "Только предстоящие видеоконференции" },
  { value: "ended", label: "Завершены", key: "ended", hint: "Только завершённые видеоконференции" },
] as const;

/**
 * These entries carry no hint, unlike the other tables, so code that reads `hint` from an option
 * can't take them as they are. The values name an order and not a field: the row has
 * `scheduled_at` and `created_at`, not "scheduled" and "created".
 */
export const ConferenceSortOptions = [
  { value: "", label: "По статусу (обычно)" },
  { value: "title", label: "По названию" },
  { value: "scheduled", label: "По дате проведения" },
  { value: "created", label: "Сначала новые" },
] as const;
