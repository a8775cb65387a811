/*
 * The form for a new conference, when `conference` is null, or for changing an existing one. Typed
 * texts and the other choices are kept apart but share one draft, and `values` joins them for the
 * fields and for saving. Submitting checks the input, settles on a server for a new conference,
 * saves, forgets the draft, then stores the user's own notification choice and reports back. The
 * list of servers serves both the chips and the submit, which may have to wait for it.
 */
import { type ChangeEvent, useCallback, useRef, useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Chip, ChipChoice } from "../kit/controls/Chip.tsx";
import { Field, Setting, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { Fold } from "../kit/controls/Fold.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useKeptChoices } from "../kit/hooks/useKeptChoices.ts";
import { useKeptFields } from "../kit/hooks/useKeptFields.ts";
import { useRowEdit } from "../kit/hooks/useRowEdit.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { leadOn } from "../kit/leadOn.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain, watchGroup } from "../lib/desktopBridge.ts";
import { TagsField } from "../tags/TagsField.tsx";
import { ConferenceSchedule } from "./ConferenceSchedule.tsx";
import {
  ConferenceAccessLevels,
  ConferenceRecordingModes,
  ConferenceStartNoticeOptions,
  GuestLinkAccessLevels,
} from "./conferenceChoices.ts";
import {
  type ConferenceValues,
  conferenceFields,
  conferenceValues,
  untouchedFields,
} from "./conferenceForm.ts";
import { ConferenceAccessIcons } from "./conferenceLabels.ts";
import { NewConferenceMembers, type NewMembers } from "./NewConferenceMembers.tsx";
import { type SelfPushChoice, SelfPushSetting, useSelfPush } from "./SelfPushSetting.tsx";
import "./ConferenceEditModal.css";

/**
 * `conference` decides between the two modes throughout: null brings the member pickers, the
 * filter on what is kept, and the search for a server at submit.
 */
type Props = {
  /** As it was when the form opened; null for a new one. */
  conference: ConferenceRow | null;
  /** The group whose settings hold for what is not chosen here. */
  groupSn: string | null;
  onClose: () => void;
  /**
   * Comes last, even when the notification choice could not be stored. It is not called if the
   * group was switched while waiting for the servers.
   */
  onSaved: () => void;
};

/**
 * Used twice: as the note in place of the chips, and as the error that stops a new conference.
 */
const NO_SERVERS = "В группе нет доступных серверов видеосвязи — попросите администратора включить сервер";

/**
 * The longest a submit waits for the list of servers. After these five seconds it goes on without
 * one.
 */
const SERVERS_LIMIT_MS = 5000;

/**
 * Only a plain `true` counts as active, so a row with null there is left out. The order stays as
 * it came, and the first row serves as the default.
 */
const readServers = async () =>
  (await callDomain("conf.bbbServers")).filter(({ is_active }) => is_active === true);

/**
 * Null in `tagIds` and `selfPush` means that nothing has been chosen in this form, which is not
 * the same as an empty list of tags.
 */
type Choices = ConferenceValues & NewMembers & { tagIds: number[] | null; selfPush: SelfPushChoice | null };

/**
 * What of a new conference is kept with its texts. A password is never written down, and without it a link would let in
 * more people than was meant. The repetition of a permanent room stands nowhere in the form.
 */
function allButPassword({ access, guestPassword, repeat, ...choices }: Choices): Partial<Choices> {
  // With a password typed and an access level that admits guests by link, the level is dropped as
  // well, so the reopened form starts from the initial one. If the password is empty, or the level
  // admits no such guests, the level is kept.
  const needsPassword = guestPassword !== "" && GuestLinkAccessLevels.includes(access);
  return {
    ...choices,
    ...(choices.type !== "persistent" && { repeat }),
    ...(!needsPassword && { access }),
  };
}

/** Of the settings that are folded away. */
const RARE = ["description", "welcome", "videoServerId", "maxParticipants", "tagIds"];

const idsOf = (members: { id: number }[]) => members.map(({ id }) => id);

export function ConferenceEditModal({ conference, groupSn, onClose, onSaved }: Props) {
  const id = conference?.id ?? null;
  // Also the ground for the kept choices: whatever the draft does not hold is taken from here.
  const initial: Choices = {
    ...conferenceValues(conference),
    tagIds: null,
    moderators: [],
    watchers: [],
    selfPush: null,
  };
  // Each existing conference has a draft under its own id, such as `conference:12`, while all new
  // ones share `conference:new`.
  const texts = useKeptFields(`conference:${id ?? "new"}`, {
    title: initial.title,
    description: initial.description,
    welcome: initial.welcome,
  });
  // Must follow `texts`, whose draft it writes to. The filter is handed over only for a new
  // conference.
  const [choices, change] = useKeptChoices(texts.draft, initial, conference ? undefined : allButPassword);
  const { tagIds, moderators, watchers } = choices;
  // The texts must come second: `choices` has a title, description and welcome too, but typing
  // changes only those in `texts`.
  const values = { ...choices, ...texts.values };
  // For the two inputs that live among the choices instead of the kept texts. The number stays the
  // string that was typed.
  const text = (name: "guestPassword" | "maxParticipants") => ({
    value: values[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      change({ [name]: target.value }),
  });

  // The latest request itself, not its result, so that a submit can wait for a listing already
  // under way instead of starting another.
  const listing = useRef<ReturnType<typeof readServers>>(undefined);
  // Has to stay the same function between drawings, as it is what the live data reads with.
  const listServers = useCallback(() => {
    listing.current = readServers();
    return listing.current;
  }, []);
  const servers = useLiveData(listServers).data;
  // What was chosen for a new one may have waited for days, and the server be gone since.
  const isGone = !conference && servers?.every((server) => server.id !== values.videoServerId);
  // With 7 kept and servers 3 and 5 listed, 7 is gone and 3 is taken. An existing conference keeps
  // its 7 even if the list lacks it. Until the list is there `isGone` is undefined, so the chosen
  // one stands; with an empty list a new conference gets null.
  const videoServerId = (isGone ? null : values.videoServerId) ?? servers?.[0]?.id ?? null;
  // A new conference has no tags to ask for, so the domain is not called.
  const readTags = useCallback(
    async () => (id === null ? [] : (await callDomain("conf.get", { id })).tags),
    [id],
  );
  const selfPush = useSelfPush(id, groupSn, choices.selfPush);
  // Null until the user folds or unfolds; from then on that choice outweighs what the draft holds.
  const [isMoreWanted, setIsMoreWanted] = useState<boolean | null>(null);
  // What was left unsaved there is sent with the rest, so it must be seen.
  const left: Record<string, unknown> = { ...texts.draft.texts, ...texts.draft.choices };
  // The loose comparison passes over both null and undefined, but an emptied text counts: a
  // welcome changed to "" is unsaved as well, and opens the settings.
  const hasMore = isMoreWanted ?? RARE.some((name) => left[name] != null);

  const save = useRowEdit(conference, untouchedFields);
  // The order matters: everything that can refuse the input comes before the save, and after it
  // nothing may fail the submit on account of the notification choice.
  const form = useSubmit(async () => {
    // A copy, so the server found below goes into the request without changing the form. It starts
    // with the server shown as selected, which may be a default nobody clicked.
    const chosen = { ...values, videoServerId };
    if (!chosen.title.trim()) throw new Error("Введите название");
    if (chosen.type === "scheduled" && !chosen.start) throw new Error("Укажите дату и время начала");

    // Taken before the first wait, so that later checks compare with the group in which the user
    // submitted.
    const isSameGroup = watchGroup();
    if (!conference && videoServerId === null) {
      const isLate = new Promise<undefined>((resolve) => setTimeout(resolve, SERVERS_LIMIT_MS, undefined));
      // Undefined stands for a late list, a failed one, or none begun; only a list that arrived
      // and is empty stops the save below.
      const listed = await Promise.race([listing.current, isLate]).catch(() => undefined);
      // In another group the conference would be a stranger; what was typed waits in its own.
      if (!isSameGroup()) return;
      // Without a list nobody could choose; the server can still be named later.
      if (listed?.length === 0) throw new Error(NO_SERVERS);
      chosen.videoServerId = listed?.[0]?.id ?? null;
    }
    // `save` passes the fields on as `edit`, which is spread after `id` and `tagIds` and would win
    // over them. Moderators and watchers go along only for a new conference, since only then does
    // the form show their pickers.
    const saved = await save(conferenceFields(chosen), (edit) =>
      callDomain("conf.save", {
        id,
        tagIds,
        ...edit,
        ...(!conference && { moderatorIds: idsOf(moderators), watcherIds: idsOf(watchers) }),
      }),
    );
    // Only after the save has succeeded: if it throws, the draft is still there for another try.
    texts.draft.forget();
    try {
      // A new conference has its id only now, hence the separate step. After a switch of group it
      // is skipped, though the conference is saved.
      if (isSameGroup()) await selfPush.save(saved.id);
    } catch (error) {
      // The conference itself is saved, and saving it again would make another.
      console.warn("[ConferenceEditModal] selfPush pref:", errorMessage(error));
    }
    onSaved();
  });

  const access = ConferenceAccessLevels.find(({ value }) => value === values.access);
  // Without guests the password field is disabled but not emptied, so what was typed is there
  // again when the access is switched back.
  const hasGuests = GuestLinkAccessLevels.includes(values.access);
  return (
    <FormModal
      {...form}
      title={conference ? "Изменить видеоконференцию" : "Новая видеоконференция"}
      submitLabel={conference ? "Сохранить" : "Создать"}
      width={940}
      draft={texts.draft}
      onClose={onClose}
    >
      <div className="conference-form">
        <section>
          <h3>Что и когда</h3>
          <Field label="Название *">
            <TextInput
              {...texts.field("title")}
              autoFocus={!conference}
              placeholder="О чём видеоконференция"
              maxLength={255}
              onKeyDown={conference ? undefined : leadOn}
            />
          </Field>
          <ConferenceSchedule values={choices} conference={conference} onChange={change} />
          <div className="conference-settings">
            <Setting label="Запись">
              <Segments
                options={ConferenceRecordingModes}
                value={values.recordingMode}
                onChange={(recordingMode) => change({ recordingMode })}
              />
            </Setting>
            <Setting
              label="Уведомление о старте"
              hint="Участникам придёт уведомление, когда видеоконференция начнётся"
            >
              <Segments
                options={ConferenceStartNoticeOptions}
                value={values.notifiesOnStart ? "on" : "off"}
                onChange={(choice) => change({ notifiesOnStart: choice === "on" })}
              />
            </Setting>
            <SelfPushSetting {...selfPush} onChoose={(selfPush) => change({ selfPush })} />
          </div>
        </section>
        <section>
          <h3>Кто и доступ</h3>
          <Field label="Доступ" hint={access?.about}>
            <Segments
              square
              options={ConferenceAccessLevels.map((level) => ({
                ...level,
                icon: ConferenceAccessIcons[level.value],
              }))}
              value={values.access}
              onChange={(access) => change({ access })}
            />
          </Field>
          <Field
            label="Пароль для гостей"
            hint={
              hasGuests
                ? "Дополнительно защищает ссылку: гость введёт этот пароль на странице входа. До 128 символов."
                : "При этом доступе гости по ссылке войти не могут — пароль не нужен."
            }
          >
            <TextInput
              {...text("guestPassword")}
              type="password"
              // Else the browser fills in the user's own.
              autoComplete="new-password"
              placeholder="Необязательно"
              maxLength={128}
              disabled={!hasGuests}
            />
          </Field>
          {!conference && (
            <NewConferenceMembers moderators={moderators} watchers={watchers} onChange={change} />
          )}
        </section>
        <Fold
          open={hasMore}
          onToggle={setIsMoreWanted}
          title={
            hasMore
              ? "Свернуть редкие настройки"
              : "Редкие настройки: описание, сервер записи, лимит, приветствие, теги"
          }
        >
          {hasMore ? "Меньше" : "Ещё — описание, сервер, лимит, приветствие, теги"}
        </Fold>
        {hasMore && (
          <>
            <Field label="Описание">
              <TextArea {...texts.field("description")} rows={3} placeholder="Краткое описание" />
            </Field>
            <Field label="Сервер видеоконференцсвязи">
              {servers?.length ? (
                <ChipChoice>
                  {servers.map((server) => (
                    <Chip
                      key={server.id}
                      selected={server.id === videoServerId}
                      title="Сервер, на котором пройдёт видеоконференция и будут храниться записи"
                      onClick={() => change({ videoServerId: server.id })}
                    >
                      {server.name}
                    </Chip>
                  ))}
                </ChipChoice>
              ) : (
                <p className="note">{servers ? NO_SERVERS : "Список серверов недоступен (офлайн?)"}</p>
              )}
            </Field>
            <Field label="Макс. участников">
              <TextInput
                {...text("maxParticipants")}
                type="number"
                min={0}
                placeholder="Оставьте пустым для неограниченного"
              />
            </Field>
            <Field label="Приветственное сообщение">
              <TextArea
                {...texts.field("welcome")}
                rows={2}
                placeholder="Показывается участникам при входе в комнату"
              />
            </Field>
            <TagsField
              label="Теги"
              none="Нет тегов."
              foldTitle="Отметить теги, к которым относится видеоконференция"
              readChosen={readTags}
              value={tagIds}
              onChange={(tagIds) => change({ tagIds })}
            />
          </>
        )}
      </div>
    </FormModal>
  );
}
