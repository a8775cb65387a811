/*
 * Signs the user in to a group, as a known member or a new one, or hands over to the form that
 * creates a group. The fields live in this component, above the forms, so what was typed outlasts
 * a change between them. Submitting goes through `connect`; for a new member it also gets
 * `register`, whose refusal may reveal that the group wants an invite code. The link is then
 * remembered in `linkWithCode`, the code field appears, and the next submit sends the code along.
 */
import { useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { INVITE_CODE_NEEDED } from "../../domain/utils/inviteCodeNeeded.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { GroupExplainer } from "../kit/GroupExplainer.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { Icon } from "../kit/Icon.tsx";
import { PasswordField } from "../kit/PasswordField.tsx";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { FormCard } from "./FormCard.tsx";
import { GroupLinkField } from "./GroupLinkField.tsx";
import { RegisterGroupForm } from "./RegisterGroupForm.tsx";
import { SignInBrand } from "./SignInBrand.tsx";
import { SignInPage } from "./SignInPage.tsx";
import { useConnect } from "./useConnect.tsx";
import "./LoginScreen.css";

type Props = {
  /** Gets the connected group; nothing when the group was created here. The form stays busy until it is done. */
  onConnected: (result?: Answer<"connectGroup">) => void | Promise<void>;
  title?: string;
  /** From a link that came from outside; each new one replaces what was typed. */
  connectLink: { group: string } | null;
  /**
   * Without it the button back to the groups is left out.
   */
  onBack?: () => void;
};

const WRONG_CODE = "Код приглашения не подошёл — проверьте его или получите новый у администратора группы";

export function LoginScreen({ onConnected, title, connectLink, onBack }: Props) {
  const [isCreatingGroup, setIsCreatingGroup] = useState(false);
  const [isNewMember, setIsNewMember] = useState(false);
  const { values, setValue, field } = useFields({
    link: connectLink?.group ?? "",
    name: "",
    email: "",
    password: "",
    inviteCode: "",
  });

  // The link that the fields have already taken over. It starts as the current one, because
  // `useFields` is given that as its initial value.
  const [takenLink, setTakenLink] = useState(connectLink);
  // Adjusts the state during rendering, so the old link isn't painted first. Setting `takenLink`
  // ends the repetition. Objects are compared, so the same group in a new object counts as a new
  // link and is filled in again.
  if (connectLink !== takenLink) {
    setTakenLink(connectLink);
    // A link that goes away leaves the typed text alone; only a new one replaces it.
    if (connectLink) {
      setValue("link", connectLink.group);
      // The link field filled above belongs to the sign-in form, so the form for creating a group
      // has to give way.
      setIsCreatingGroup(false);
    }
  }

  // A failure on one way in says nothing about the other.
  const [triedAsNewMember, setTriedAsNewMember] = useState(false);
  const { connect, question } = useConnect();
  const { isBusy, error, submit } = useSubmit(async () => {
    // Notes which way this attempt took. The error is shown only while that same way is on screen.
    setTriedAsNewMember(isNewMember);
    const { name, inviteCode: typed, ...login } = values;
    // A code goes out only while its field applies to the present link; one typed for another
    // group stays behind. `needsCode` is declared further down, but has its value by the time a
    // submit runs this.
    const inviteCode = needsCode ? typed : "";
    const register = (draftsIn: string[]) =>
      callDomain("registerInGroup", { ...login, name, inviteCode, draftsIn }).catch(askForCode);
    // Only a new member's attempt carries `register`. A known member's gets undefined and signs in
    // with link, email and password alone.
    const result = await connect(login, isNewMember ? register : undefined);
    if (result) await onConnected(result);
  });

  // The link for which a code was demanded, exactly as typed. If "abc" needed one, changing the
  // field to "ab" makes `needsCode` false and hides the code field. Null never equals the link, so
  // no code is asked for at first.
  const [linkWithCode, setLinkWithCode] = useState<string | null>(null);
  const needsCode = values.link === linkWithCode;
  // Another group has another code, or none. The field must not come back, with the cursor, while the link is typed.
  if (linkWithCode !== null && !needsCode) setLinkWithCode(null);

  // Throws in every case, as `never` says, so the catch in `register` adds no other result to that
  // of the call.
  function askForCode(error: unknown): never {
    // The demand for a code is known by its message alone; any other error passes through
    // unchanged.
    if (errorMessage(error) !== INVITE_CODE_NEEDED) throw error;
    setLinkWithCode(values.link);
    // `needsCode` is still the value from the submitted render, in spite of the line above. On the
    // first demand it is false, so the original error is shown and the field appears. On a second
    // one, with a code filled in, that code was refused and `WRONG_CODE` says so. A blank code
    // gets the original error again.
    throw needsCode && values.inviteCode.trim() ? new Error(WRONG_CODE) : error;
  }

  // Whoever goes from one form to the other, or comes by a link, has named the group already.
  const hasLink = values.link !== "";

  // Has to stay below the hooks: React needs the same hooks to run on every render, whichever form
  // is shown.
  if (isCreatingGroup) {
    return (
      <RegisterGroupForm
        header={<SignInBrand />}
        title="Регистрация"
        submitLabel="Зарегистрироваться"
        busyLabel="Регистрируем…"
        cancelLabel="Вернуться ко входу"
        onCancel={() => setIsCreatingGroup(false)}
        onDone={() => onConnected()}
      />
    );
  }

  // `autoFocus` matters when a field mounts, so the cursor doesn't jump away when the first letter
  // of the link makes `hasLink` true. The changed `key` mounts the fields anew, and the cursor
  // then goes to the name or the email if the link is filled in.
  return (
    <SignInPage>
      <SignInBrand />
      <FormCard
        // Another form, which a double click on the way there must not send.
        key={isNewMember ? "new" : "known"}
        title={title || "Подключение группы"}
        isPageTitle
        busy={isBusy}
        error={triedAsNewMember === isNewMember ? error : null}
        onSubmit={submit}
        fields={
          <>
            <GroupLinkField {...field("link")} />
            {isNewMember && (
              <Field label="Ваше имя">
                <TextInput {...field("name")} autoFocus={hasLink} placeholder="Как вас увидят в группе" />
              </Field>
            )}
            <Field label="Email">
              <TextInput
                {...field("email")}
                type="email"
                autoFocus={hasLink && !isNewMember}
                placeholder="anna@example.org"
              />
            </Field>
            <Field label="Пароль">
              <PasswordField {...field("password")} />
            </Field>
            {isNewMember && needsCode && (
              <Field label="Код приглашения">
                <TextInput {...field("inviteCode")} autoFocus spellCheck={false} />
              </Field>
            )}
          </>
        }
      >
        <Button
          type="submit"
          tone="accent"
          busy={isBusy}
          busyLabel={isNewMember ? "Регистрируем…" : "Подключаем…"}
        >
          {isNewMember ? "Зарегистрироваться и войти" : "Войти"}
        </Button>
        {onBack && (
          <Button disabled={isBusy} onClick={onBack}>
            Назад к группам
          </Button>
        )}
        <div className="sign-in-ways">
          <WayButton
            question={isNewMember ? "Уже есть логин?" : "Ещё нет логина в этой группе?"}
            answer={isNewMember ? "Войти" : "Зарегистрироваться в ней"}
            disabled={isBusy}
            onClick={() => setIsNewMember(!isNewMember)}
          />
          {isNewMember && (
            <p className="note">
              Создадим ваш логин в этой группе и сразу войдём. Пароль — минимум 8 символов. Администратор
              группы должен одобрить вступление — до этого в группе будет пусто.
            </p>
          )}
          <WayButton
            question="Нет группы?"
            answer="Зарегистрироваться"
            disabled={isBusy}
            onClick={() => setIsCreatingGroup(true)}
          />
          <p className="note">
            Регистрация создаёт вашу новую группу — вы станете её первым пользователем (администратором).
          </p>
        </div>
      </FormCard>
      <section className="sign-in-info">
        <h2>
          <Icon name="info" size={16} />
          Что такое группа?
        </h2>
        <GroupExplainer help="Нет логина? Нажмите «Зарегистрироваться в ней» — создадим логин в этой группе прямо в приложении. Нет группы? Нажмите «Зарегистрироваться» — вы создадите её." />
      </section>
      <p className="note">Локальная база и диалоги сохраняются на этом компьютере.</p>
      {question}
    </SignInPage>
  );
}

type WayButtonProps = { question: string; answer: string; disabled: boolean; onClick: () => void };

/** Another way in than the one that the form shows. */
function WayButton({ question, answer, ...button }: WayButtonProps) {
  // These buttons stand inside the form, where a button without `type="button"` would submit it.
  // The spread hands on `disabled` and `onClick`.
  return (
    <button type="button" className="way-button" {...button}>
      {question} <span>{answer}</span>
    </button>
  );
}
