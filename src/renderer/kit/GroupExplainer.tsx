import type { ReactNode } from "react";
import { SITE_ADDRESS } from "../../domain/utils/settings.ts";
import "./GroupExplainer.css";

type Props = {
  /** The product's name as the place writes it. */
  productName?: ReactNode;
  /** What to do without a login; differs from place to place. */
  help: ReactNode;
};

const EXAMPLE = "team4";

/** Says what a group is and what one needs to enter it. */
export function GroupExplainer({ productName = "Korvan", help }: Props) {
  return (
    <div className="group-explainer">
      <p>
        <b>Группа в {productName}</b> — это изолированное рабочее пространство с ИИ-ассистентом и
        обработчиком: чат с ИИ, база знаний, документы, контакты и видеоконференции в одном месте.
      </p>
      <p>
        Группой может быть организация, отдел, команда проекта или ваш личный ИИ-хаб — как вам удобнее
        структурировать данные.
      </p>
      <p>
        В каждой группе у вас <b>свой логин и пароль</b>, единого аккаунта нет. Подключайте столько групп,
        сколько нужно, и переключайтесь между ними.
      </p>
      <p>Чтобы войти, введите:</p>
      <ul>
        <li>
          <b>короткое имя группы</b> — часть ссылки (например <code>{EXAMPLE}</code> в{" "}
          <code>
            {new URL(SITE_ADDRESS).host}/g/{EXAMPLE}
          </code>
          )
        </li>
        <li>
          <b>логин и пароль</b> — те же, что в веб-версии {productName}
        </li>
      </ul>
      <p className="note">{help}</p>
    </div>
  );
}
