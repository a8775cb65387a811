/*
 * Draws samples of the kit's badges, notices, faces, facts, formatted text and settings sections,
 * filled with fixed texts. The constants above the components feed them: the tones become one
 * notice each, the faces one group, and the Markdown goes through the parser before it is drawn.
 * Nothing here holds state or reads data.
 */
import { pluralRu } from "../../domain/utils/pluralRu.ts";
import { AddressBar } from "../kit/AddressBar.tsx";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Badge, CountBadge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Faces } from "../kit/controls/Faces.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { MarkdownBlocks } from "../kit/MarkdownBlocks.tsx";
import { RoleBadge } from "../kit/RoleBadge.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { avatarColor } from "../lib/avatar.ts";
import { parseMarkdownBlocks } from "../lib/markdown.ts";
import { Sample } from "./Sample.tsx";

/**
 * `as const` keeps the four words as literal types; as a plain array they would widen to `string`.
 */
const NOTICE_TONES = ["accent", "success", "warning", "danger"] as const;

/**
 * Initials are what remains when everything but capital letters is removed: "Анна Иванова" gives
 * "АИ". The `u` flag is needed for `\P{Lu}` to work, also with Cyrillic. The name serves as key
 * too, so no two may be the same.
 */
const FACES = ["Анна Иванова", "Дмитрий Соколов", "Мария Кравец"].map((name) => ({
  key: name,
  title: name,
  initials: name.replace(/\P{Lu}/gu, ""),
  color: avatarColor(name),
}));

/**
 * The lines start at the left margin because any indent would become part of the text, and the
 * backticks are escaped so as not to end the template. No empty lines stand between heading,
 * lists, table and code, so the parser has to tell them apart by the lines themselves.
 */
const MARKDOWN = `## Итоги встречи
Договорились о **сроке поставки** и *порядке приёмки*; номер заказа — \`A-1042\`.
- отправить черновик договора
- согласовать приложение № 3
1. Проверить реквизиты
| Позиция | Срок |
|---|---|
| Насосы | 12 мая |
\`\`\`
GET /api/documents/42
\`\`\``;

/**
 * The faces stand for 5 people: 3 from `FACES` and 2 given as `more`. The same 2 is added twice in
 * the caption, so the three places must change together.
 */
export function Words() {
  return (
    <Sample title="Слова о состоянии">
      <div className="kit-row">
        <Badge tone="accent">Юрист</Badge>
        <Badge tone="success">готов</Badge>
        <Badge tone="warning">обработка</Badge>
        <Badge tone="danger">ошибка</Badge>
        <Badge>остановлен</Badge>
        <Badge tone="info">изучается</Badge>
        <Badge tone="plain">Опубл.</Badge>
        <RoleBadge role={{ name: "Администратор" }} />
        <RoleBadge isAdmin />
        <CountBadge count={7} />
        <CountBadge count={150} />
        <Avatar name="Анна Иванова" />
        <Avatar email="boris@example.org" size={24} />
        <Faces people={FACES} more={2}>
          {FACES.length + 2} {pluralRu(FACES.length + 2, "участник", "участника", "участников")}
        </Faces>
        <AddressBar group="dunmara" section="ai" id={42} />
      </div>
      {NOTICE_TONES.map((tone) => (
        <Notice key={tone} tone={tone} action={<Button small>Понятно</Button>}>
          Вход не выполнен: нет соединения с сервером — проверьте интернет и попробуйте ещё раз
        </Notice>
      ))}
      <ErrorLine>Неверный email или пароль — войдите в группу заново</ErrorLine>
      <DoneLine>Пароль успешно изменён!</DoneLine>
      <Facts>
        <Fact name="Роль">Юрист</Fact>
        <Fact name="Дата регистрации">05.02.2024</Fact>
      </Facts>
      <div className="kit-paper">
        <MarkdownBlocks blocks={parseMarkdownBlocks(MARKDOWN)} />
      </div>
    </Sample>
  );
}

/**
 * Shows one section with a notice and one with an error while loading; its `reload` does nothing
 * and resolves at once, so the sample stays as it is.
 */
export function SettingsSections() {
  return (
    <Sample title="Разделы настроек">
      <SettingsSection label="Резервные копии" notice="Копия создана">
        <p className="note">Папка копий: /home/anna/Documents/Korvan/backups</p>
      </SettingsSection>
      <SettingsSection
        label="Синхронизация"
        error="Синхронизация: приложение не ответило"
        reload={async () => {}}
        loading
      />
    </Sample>
  );
}
