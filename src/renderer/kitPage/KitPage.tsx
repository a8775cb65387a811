import { type ReactNode, useCallback, useLayoutEffect, useState } from "react";
import { AddressBar } from "../kit/AddressBar.tsx";
import { AlreadyOpenModal } from "../kit/AlreadyOpenModal.tsx";
import { BrandEye } from "../kit/BrandEye.tsx";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { ContextMenu } from "../kit/ContextMenu.tsx";
import { CoreCanvas } from "../kit/CoreCanvas.tsx";
import { CoreOrb } from "../kit/CoreOrb.tsx";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Badge, CountBadge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { Chip } from "../kit/controls/Chip.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, Select, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { ProgressBar } from "../kit/controls/ProgressBar.tsx";
import { RadioCard } from "../kit/controls/RadioCard.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { GroupExplainer } from "../kit/GroupExplainer.tsx";
import { Icon, type IconName } from "../kit/Icon.tsx";
import { ICON_PATHS } from "../kit/iconPaths.ts";
import { MarkdownBlocks } from "../kit/MarkdownBlocks.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { PasswordField } from "../kit/PasswordField.tsx";
import { RoleBadge } from "../kit/RoleBadge.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { Tip } from "../kit/Tip.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { useModalDrag } from "../kit/useModalDrag.ts";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { parseMarkdownBlocks } from "../lib/markdown.ts";
import { State } from "./State.tsx";
import { TabBarSample } from "./TabBarSample.tsx";
import "./KitPage.css";

const THEMES = ["light", "dark"] as const;
const TEXT_SIZES = ["sm", "md", "lg"] as const;
const TONES = ["normal", "accent", "danger", "ghost", "ghost-danger"] as const;
const NOTICE_TONES = ["accent", "success", "warning", "danger"] as const;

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

/** Every control of the application in every state. The address chooses theme and size: `/kit.html?theme=dark&size=md`. */
export function KitPage() {
  const address = new URLSearchParams(location.search);
  const [theme, setTheme] = useState(address.get("theme") ?? "light");
  const [size, setSize] = useState(address.get("size") ?? "lg");
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = theme;
    document.documentElement.dataset.textSize = size;
  }, [theme, size]);

  return (
    <div className="kit-page">
      <TabBarSample />
      <main className="kit-sheet">
        <header className="kit-head">
          <BrandEye width={30} />
          <h1>Набор элементов</h1>
          {THEMES.map((name) => (
            <Chip key={name} selected={name === theme} onClick={() => setTheme(name)}>
              {name}
            </Chip>
          ))}
          {TEXT_SIZES.map((name) => (
            <Chip key={name} selected={name === size} onClick={() => setSize(name)}>
              {name}
            </Chip>
          ))}
        </header>
        <Buttons />
        <Fields />
        <Choices />
        <Words />
        <Lists />
        <Dialogs />
        <Brand />
        <Icons />
      </main>
    </div>
  );
}

function Sample({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="kit-sample" aria-label={title}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

function Buttons() {
  return (
    <Sample title="Кнопки">
      <div className="kit-states">
        {["покой", "наведение", "нажатие", "фокус", "работа", "недоступна", "малая"].map((state) => (
          <span key={state} className="note">
            {state}
          </span>
        ))}
        {TONES.map((tone) => (
          <ButtonStates key={tone} tone={tone} />
        ))}
      </div>
      <div className="kit-row">
        <Button tone="accent" icon="plus">
          Подключить группу
        </Button>
        <Button icon="refreshCw" busy busyLabel="Синхронизируем…">
          Синхронизировать сейчас
        </Button>
        <IconButton icon="refreshCw" label="Обновить список" />
        <State name="hover">
          <IconButton icon="settings" label="Настройки" />
        </State>
        <State name="focus-visible">
          <IconButton icon="x" size={16} label="Закрыть" />
        </State>
        <IconButton icon="refreshCw" label="Обновляется" spinning />
        <IconButton icon="trash2" label="Удалить" disabled />
        <Tip text="Метки для документов: объединяют файлы по темам">
          <Button>С подсказкой</Button>
        </Tip>
        <Tip text="Сначала подключите группу и сделайте её активной" above onDisabled>
          <Button disabled>Недоступна, но объяснена</Button>
        </Tip>
      </div>
    </Sample>
  );
}

function ButtonStates({ tone }: { tone: (typeof TONES)[number] }) {
  return (
    <>
      <Button tone={tone}>Сохранить</Button>
      <State name="hover">
        <Button tone={tone}>Сохранить</Button>
      </State>
      <State name="active">
        <Button tone={tone}>Сохранить</Button>
      </State>
      <State name="focus-visible">
        <Button tone={tone}>Сохранить</Button>
      </State>
      <Button tone={tone} busy>
        Сохранить
      </Button>
      <Button tone={tone} disabled>
        Сохранить
      </Button>
      <Button tone={tone} small>
        Сохранить
      </Button>
    </>
  );
}

function Fields() {
  return (
    <Sample title="Поля">
      <div className="kit-fields">
        <Field label="Ссылка группы или имя" hint="Латиницей, без пробелов и знаков, 3-50 символов">
          <TextInput placeholder="https://korvan.example/g/dunmara" />
        </Field>
        <State name="hover">
          <Field label="Email (наведение)">
            <TextInput type="email" defaultValue="anna@example.org" />
          </Field>
        </State>
        <State name="focus-visible">
          <Field label="Ваше имя (фокус)">
            <TextInput defaultValue="Анна Иванова" />
          </Field>
        </State>
        <Field label="Email" error="Такой адрес уже есть в группе">
          <TextInput defaultValue="anna@example" />
        </Field>
        <Field label="Пароль">
          <PasswordField defaultValue="korvan-42" />
        </Field>
        <Field label="Роль в группе">
          <Select defaultValue="2">
            <option value="">— без роли —</option>
            <option value="2">Юрист</option>
          </Select>
        </Field>
        <Field label="Сервер (недоступно)">
          <TextInput disabled defaultValue="https://korvan.example" />
        </Field>
        <Field label="URL для входа (только чтение)">
          <TextInput readOnly defaultValue="https://korvan.example/login/9f27" />
        </Field>
        <Field label="Заметка">
          <TextArea rows={2} defaultValue="Перезвонить поставщику после двенадцати" />
        </Field>
      </div>
    </Sample>
  );
}

function Choices() {
  const [theme, setTheme] = useState("light");
  const [minutes, setMinutes] = useState(10);
  const [isPinned, setIsPinned] = useState(true);
  return (
    <Sample title="Выбор">
      <div className="kit-row" role="radiogroup" aria-label="Оформление">
        <RadioCard
          name="theme"
          label="Светлая"
          hint="индиго на светлом фоне"
          selected={theme === "light"}
          onSelect={() => setTheme("light")}
        />
        <RadioCard
          name="theme"
          label="Тёмная"
          hint="глубокий индиго-ночью"
          selected={theme === "dark"}
          onSelect={() => setTheme("dark")}
        />
        <RadioCard
          name="theme"
          label="Недоступная"
          hint="для примера"
          selected={false}
          disabled
          onSelect={() => {}}
        />
      </div>
      <div className="kit-row">
        {[1, 5, 10, 30].map((choice) => (
          <Chip key={choice} selected={choice === minutes} onClick={() => setMinutes(choice)}>
            {choice} минут
          </Chip>
        ))}
        <Chip disabled onClick={() => {}}>
          Выключено
        </Chip>
        <Checkbox checked={isPinned} onChange={setIsPinned}>
          На рабочем столе
        </Checkbox>
        <Checkbox checked={false} disabled onChange={() => {}}>
          В панели задач
        </Checkbox>
      </div>
    </Sample>
  );
}

function Words() {
  return (
    <Sample title="Слова о состоянии">
      <div className="kit-row">
        <Badge tone="accent">Юрист</Badge>
        <Badge tone="success">готов</Badge>
        <Badge tone="warning">обработка</Badge>
        <Badge tone="danger">ошибка</Badge>
        <Badge>остановлен</Badge>
        <RoleBadge role={{ name: "Администратор" }} />
        <RoleBadge isAdmin />
        <CountBadge count={7} />
        <CountBadge count={150} />
        <Avatar name="Анна Иванова" />
        <Avatar email="boris@example.org" size={24} />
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
      <ProgressBar label="Загрузка обновления" value={0.62} />
      <ProgressBar label="Проверяем вход" value={null} />
      <div className="kit-paper">
        <MarkdownBlocks blocks={parseMarkdownBlocks(MARKDOWN)} />
      </div>
    </Sample>
  );
}

function Lists() {
  return (
    <Sample title="Списки без строк">
      <div className="kit-columns">
        <Loading />
        <EmptyState icon="tag" action={<Button icon="plus">Создать тег</Button>}>
          Тегов пока нет. Они объединяют документы по темам.
        </EmptyState>
        <EmptyState icon="globe">Нет интернета. Показано то, что сохранено на этом компьютере.</EmptyState>
        <EmptyState icon="info" action={<Button icon="rotateCw">Попробовать ещё раз</Button>}>
          Список не загрузился: сервер не ответил вовремя.
        </EmptyState>
      </div>
      <LiveList />
      <SettingsSection label="Резервные копии" notice="Копия создана">
        <p className="note">Папка копий: /home/anna/Documents/Korvan/backups</p>
      </SettingsSection>
      <SettingsSection label="Синхронизация" error="Синхронизация: приложение не ответило" loading />
    </Sample>
  );
}

const readGroups = () => callDomain("listGroups");

function LiveList() {
  const { data: groups, error, reload } = useLiveData(readGroups, "groups-changed");
  return (
    <section aria-label="Группы">
      {error && <ErrorLine>{error}</ErrorLine>}
      {!groups && !error && <Loading rows={1} />}
      {groups?.length === 0 && (
        <EmptyState icon="users" action={<Button onClick={reload}>Прочитать ещё раз</Button>}>
          Групп пока нет
        </EmptyState>
      )}
      <ul>
        {groups?.map((group) => (
          <li key={group.short_name}>{group.short_name}</li>
        ))}
      </ul>
    </section>
  );
}

function Dialogs() {
  const [open, setOpen] = useState(new URLSearchParams(location.search).get("open"));
  const close = useCallback(() => setOpen(null), []);
  const { attach, menuNode } = useOpenInNewTab();
  return (
    <Sample title="Окна и меню">
      <div className="kit-row">
        <Button onClick={() => setOpen("form")}>Форма</Button>
        <Button onClick={() => setOpen("confirm")}>Вопрос</Button>
        <Button onClick={() => setOpen("busy")}>Вопрос за работой</Button>
        <Button onClick={() => setOpen("already-open")}>Уже открыто</Button>
        <Button onClick={() => setOpen("explainer")}>Длинный текст</Button>
        <Button onClick={() => setOpen("menu")}>Меню</Button>
        <Button
          {...attach(
            () => {},
            () => {},
          )}
        >
          Правая кнопка
        </Button>
      </div>
      {menuNode}
      {open === "form" && <MovableForm onClose={close} />}
      {(open === "confirm" || open === "busy") && (
        <ConfirmDialog
          title="Удалить копию?"
          text="Копия от 24.12.2026, 16:05 будет удалена безвозвратно."
          busy={open === "busy"}
          busyLabel="Удаляем…"
          onConfirm={close}
          onCancel={close}
        />
      )}
      {open === "already-open" && (
        <AlreadyOpenModal
          title="Открыто в отдельном окне"
          text="Эта страница уже открыта в отдельном окне приложения («Договор поставки № 15»). Перейдите к нему — или откройте страницу здесь."
          secondaryLabel="Открыть здесь"
          onSecondary={close}
          onAction={close}
          onClose={close}
        />
      )}
      {open === "explainer" && (
        <ModalFrame
          title="Что такое группа?"
          width={560}
          onClose={close}
          actions={
            <Button tone="accent" onClick={close}>
              Понятно
            </Button>
          }
        >
          <GroupExplainer
            productName={<span className="lockup">Korvan</span>}
            help="Нет логина? Попросите у того, кто создал вашу группу."
          />
        </ModalFrame>
      )}
      {open === "menu" && (
        <ContextMenu
          x={420}
          y={260}
          items={[
            { label: "Открыть в отдельном окне", icon: "externalLink" },
            { label: "Закрыть вкладку" },
            { label: "Закрыть вкладки справа", disabled: true },
            { label: "Удалить", icon: "trash2", danger: true },
          ]}
          onClose={close}
        />
      )}
    </Sample>
  );
}

function MovableForm({ onClose }: { onClose: () => void }) {
  const drag = useModalDrag();
  return (
    <ModalFrame
      title="Сменить вход"
      drag={drag}
      onClose={onClose}
      onSubmit={onClose}
      actions={
        <>
          <Button onClick={onClose}>Отмена</Button>
          <Button tone="accent" type="submit">
            Сохранить и подключиться
          </Button>
        </>
      }
    >
      <p>Группа «Отдел продаж». Введите актуальные email и пароль — они сохранятся.</p>
      <Field label="Email">
        <TextInput type="email" autoFocus defaultValue="anna@example.org" />
      </Field>
      <Field label="Пароль">
        <PasswordField />
      </Field>
      <ErrorLine>Неверный email или пароль</ErrorLine>
    </ModalFrame>
  );
}

function Brand() {
  return (
    <Sample title="Знак">
      <div className="kit-row">
        {[13, 17, 22, 30, 46, 96].map((width) => (
          <BrandEye key={width} width={width} className="kit-brand" />
        ))}
        <span className="lockup">Korvan</span>
        <CoreCanvas size={190} scale={0.8} intensity={0.95} style={{ width: 130, height: 130 }} />
        <CoreOrb size={130} />
      </div>
    </Sample>
  );
}

function Icons() {
  return (
    <Sample title="Значки">
      <div className="kit-icons">
        {(Object.keys(ICON_PATHS) as IconName[]).map((name) => (
          <span key={name} className="note">
            <Icon name={name} size={22} />
            {name}
          </span>
        ))}
      </div>
    </Sample>
  );
}
