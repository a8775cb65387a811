/*
 * Tells whether the user has an active API key and generates a new one on request. The state of
 * the key is read by `readHasActiveKey` and reloaded after each successful generation, while the
 * new key itself is held only in this component's state. Leaving the screen therefore drops it.
 */
import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { LoadFailure } from "../kit/LoadFailure.tsx";
import { type LiveData, useLiveData } from "../kit/useLiveData.ts";
import { copyText } from "../lib/copyText.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { ProfileSection } from "./ProfileSection.tsx";

/**
 * A key counts as active unless `is_active` is exactly false, so an entry without that field
 * counts too. An answer that is no array means no key.
 */
async function readHasActiveKey() {
  const keys = await callDomain("profile.listApiKeys", {});
  return Array.isArray(keys) && keys.some(({ is_active }) => is_active !== false);
}

export function ApiKeySection() {
  const hasActiveKey = useLiveData(readHasActiveKey);
  /** Nobody gives it out a second time, and it is stored nowhere. */
  const [newKey, setNewKey] = useState("");
  const [isCopied, setIsCopied] = useState(false);
  const { isBusy, error, submit } = useSubmit(async () => {
    // The check mark belonged to the previous key; the next one has not been copied yet.
    setIsCopied(false);
    // The key is put on the screen before the reload, so it is visible whatever comes of reading
    // the list again.
    setNewKey(keyOf(await callDomain("profile.generateApiKey", {})));
    await hasActiveKey.reload();
  });

  return (
    <ProfileSection title="API ключи" subtitle={describeState(hasActiveKey)}>
      <Facts>
        <Fact name="Персональный токен">Используется для вызова REST API из скриптов</Fact>
      </Facts>
      {hasActiveKey.error && <LoadFailure error={hasActiveKey.error} reload={hasActiveKey.reload} inline />}
      {error && <ErrorLine>{error}</ErrorLine>}
      {newKey && (
        <div className="new-key">
          <div>
            <code>{newKey}</code>
            <Button
              longestLabel="Скопировано"
              small
              icon={isCopied ? "check" : "copy"}
              onClick={async () => setIsCopied(await copyText(newKey))}
            >
              {isCopied ? "Скопировано" : "Скопировать"}
            </Button>
          </div>
          <p>Ваш API ключ сгенерирован. Скопируйте его сейчас - он больше не будет показан.</p>
          <p>Храните этот ключ в безопасности. Он предоставляет полный доступ к вашему аккаунту через API.</p>
        </div>
      )}
      <Button busy={isBusy} busyLabel="Генерация..." onClick={submit}>
        Сгенерировать API ключ
      </Button>
    </ProfileSection>
  );
}

/** Servers call it by one of two names. */
function keyOf(answer: { key?: string; api_key?: string } | null) {
  // `||` also passes over an empty string. With neither name filled the result is "", and the
  // block with the key stays hidden.
  return answer?.key || answer?.api_key || "";
}

/**
 * The error comes first, so a failure shows a dash even if an earlier answer is still there. Then
 * undefined has to be told from false: the first means that no answer is known, the second that
 * there is no active key.
 */
function describeState({ data, error }: LiveData<boolean>) {
  if (error) return "—";
  if (data === undefined) return "…";
  return data ? "Активный ключ" : "Нет активного ключа";
}
