/*
 * Builds the two groups that the service starts with, each from a list of people and a body of
 * content. For each group the people come first and the content second, because the content takes
 * its authors and owners from the users. Each call builds new groups, so changes to one set don't
 * reach the next.
 */
import { emptyGroup, type Group } from "./Group.ts";
import { LOGISTICS_CONTENT } from "./logisticsContent.ts";
import { SALES_CONTENT } from "./salesContent.ts";
import { fill } from "./sampleContent.ts";
import { addUser, type Role, roleOf } from "./users.ts";

/** Every sample user signs in with this. */
export const SAMPLE_PASSWORD = "korvan-demo";

/**
 * People are matched to these by name, so a name changed here has to change in the lists below as
 * well.
 */
const ROLES: Role[] = [
  {
    id: 1,
    name: "Администратор",
    description: "Управляет группой и людьми",
    color: "#b4453a",
    is_system: true,
  },
  { id: 2, name: "Редактор", description: "Добавляет и правит материалы", color: "#2f6fde", is_system: true },
  { id: 3, name: "Читатель", description: "Читает и обсуждает", color: "#6b7280", is_system: true },
  {
    id: 4,
    name: "Руководитель",
    description: "Согласует документы отдела",
    color: "#0f8a6c",
    is_system: false,
  },
];

/**
 * A role that no entry of ROLES bears leaves the person with null for a role.
 */
type Person = [name: string, mailbox: string, role: Role["name"]];

/**
 * The order counts: the first person becomes the author of the sample documents, and each place
 * further down means a later day of joining.
 */
const SALES: Person[] = [
  ["Анна Иванова", "anna", "Администратор"],
  ["Дмитрий Соколов", "d.sokolov", "Руководитель"],
  ["Мария Кузнецова", "m.kuznetsova", "Редактор"],
  ["Алексей Попов", "a.popov", "Редактор"],
  ["Екатерина Лебедева", "e.lebedeva", "Редактор"],
  ["Сергей Новиков", "s.novikov", "Читатель"],
  ["Ольга Морозова", "o.morozova", "Редактор"],
  ["Павел Волков", "p.volkov", "Читатель"],
  ["Наталья Зайцева", "n.zaytseva", "Редактор"],
  ["Игорь Павлов", "i.pavlov", "Читатель"],
  ["Татьяна Семёнова", "t.semenova", "Читатель"],
  ["Артём Голубев", "a.golubev", "Редактор"],
  ["Юлия Виноградова", "y.vinogradova", "Читатель"],
  ["Роман Богданов", "r.bogdanov", "Читатель"],
  ["Светлана Воробьёва", "s.vorobyeva", "Читатель"],
  ["Николай Фёдоров", "n.fedorov", "Читатель"],
];

/**
 * The mailbox "anna" is in both groups, here with another role and in second place, so one address
 * leads to two different users depending on the group.
 */
const LOGISTICS: Person[] = [
  ["Виктор Беляев", "v.belyaev", "Администратор"],
  ["Анна Иванова", "anna", "Редактор"],
  ["Людмила Тарасова", "l.tarasova", "Руководитель"],
  ["Андрей Белов", "a.belov", "Редактор"],
  ["Ирина Комарова", "i.komarova", "Редактор"],
  ["Максим Орлов", "m.orlov", "Читатель"],
  ["Галина Киселёва", "g.kiseleva", "Читатель"],
  ["Денис Макаров", "d.makarov", "Читатель"],
];

/** Two groups whose rows bear the same ids, so that whatever mixes them up shows at once. */
export function sampleGroups(): Group[] {
  const sales = emptyGroup("sales", "Отдел продаж");
  addPeople(sales, SALES, "2024-02-05");
  sales.facts = [
    fact(
      1,
      "5b0b4c1e-2f0e-4c55-9a0e-0d6f1f6f7a01",
      "Ведёт ключевых клиентов Северо-Запада",
      "работа",
      "2026-11-12",
    ),
    fact(
      1,
      "5b0b4c1e-2f0e-4c55-9a0e-0d6f1f6f7a02",
      "Предпочитает короткие ответы с таблицей",
      "стиль",
      "2026-12-03",
    ),
    fact(
      1,
      "5b0b4c1e-2f0e-4c55-9a0e-0d6f1f6f7a03",
      "По пятницам готовит отчёт по воронке",
      "привычка",
      "2026-12-18",
    ),
  ];
  sales.apiKeys = [
    { id: 1, user_id: 1, name: "Выгрузка в CRM", is_active: true, last_used_at: "2026-12-29T06:15:00.000Z" },
  ];

  // Has to follow addPeople: without users the documents would have no author, and the owner of
  // the dialogs would fall back to the id 1.
  fill(sales, SALES_CONTENT);

  const logistics = emptyGroup("logistika", "Логистика");
  addPeople(logistics, LOGISTICS, "2024-09-16");
  fill(logistics, LOGISTICS_CONTENT);
  // From here on, registering in this group takes the code set on the next line. The sales group
  // keeps the mode that emptyGroup gave it.
  logistics.registration = "invite";
  logistics.inviteCode = "sklad-2026";
  return [sales, logistics];
}

export function addPeople(group: Group, people: Person[], firstDay: string) {
  // Each group gets its own copy, so that editing a role in one changes neither the other group
  // nor the constant.
  group.roles = structuredClone(ROLES);
  // The index sets the day of joining, 23 days apart: from 2024-02-05 on, the second person joins
  // on 2024-02-28 and the third on 2024-03-22.
  for (const [i, [name, mailbox, roleName]] of people.entries()) {
    const user = addUser(group, { email: `${mailbox}@example.org`, name, password: SAMPLE_PASSWORD });
    const role = group.roles.find((candidate) => candidate.name === roleName);
    user.role = role ? roleOf(role) : null;
    // The administrator's right is a flag of its own, which the routes can change without touching
    // the role; here the two start out in agreement.
    user.is_admin = roleName === "Администратор";
    // People joined some weeks apart; one has left.
    user.created = new Date(Date.parse(`${firstDay}T07:30:00Z`) + i * 23 * 24 * 60 * 60 * 1000).toISOString();
    // Replaces the time of the clock that addUser set, so that nobody seems to have been changed
    // after joining.
    user.updated_at = user.created;
    user.is_active = name !== "Роман Богданов";
  }
}

/**
 * The day becomes a full time in UTC, always 09:40.
 */
function fact(user_id: number, uuid: string, text_repr: string, kind: string, day: string) {
  return { uuid, user_id, text_repr, kind, updated_at: `${day}T09:40:00.000Z` };
}
