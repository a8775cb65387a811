/*
 * Runs ContactBook on a real SQLite database with the migrations applied, so that keys and links
 * behave as they do in use. openBook gives a test its database, the book on top of it and a mocked
 * backup that can be counted or made to fail. The tests cover how numbers are normalized and
 * shared, what updates and deletions leave alone, and how ids are made.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { SQLite } from "../../../platform/SQLite.ts";
import { MigrationService } from "../../db/MigrationService.ts";
import { MIGRATIONS } from "../../db/migrationFiles.ts";
import { ContactBook } from "./ContactBook.ts";

async function openBook() {
  const db = await new SQLite({ folder: undefined }).openDatabaseAsync("qel.db");
  // SQLite leaves foreign keys unchecked unless a connection asks for it; without this the link to
  // organization 404 would be stored.
  await db.execAsync("PRAGMA foreign_keys = ON");
  await MigrationService.apply(db, MIGRATIONS);
  const createBackup = vi.fn(async () => ({ fileName: "qel_backup.db" }));
  return { db, createBackup, book: new ContactBook({ openSharedDb: async () => db, createBackup }) };
}

// The second row turns the leading "8 0" into 375, so it meets the first at 375291234567. The
// fourth keeps its plus and dot, as it is not reduced to digits.
test.each([
  { number: "+375 (29) 123-45-67", expected: "375291234567" },
  { number: "8 029 123 45 67", expected: "375291234567" },
  { number: "+7 495 111 22 33", expected: "74951112233" },
  { number: "12+3.4", expected: "12+3.4" },
  { number: "", expected: "" },
])("$number is looked up as '$expected'", async ({ number, expected }) => {
  const { book } = await openBook();
  expect((await book.createPhone(number)).normalized_number).toBe(expected);
});

test("two ways of writing a number share one phone between organization and contact", async () => {
  const { book } = await openBook();
  // The blank number is dropped for an organization but kept for a contact, as the checks below
  // show.
  const organization = await book.createOrganization({ name: "Ромашка", phones: ["+375 29 123-45-67", ""] });
  const contact = await book.createContact({ name: "Анна", phones: ["8 029 123 45 67", ""] });

  const [phone, ...others] = organization?.phones ?? [];
  expect(phone).toMatchObject({ phone_number: "+375 29 123-45-67", is_active: true, metadata: {} });
  expect(others).toEqual([]);
  expect(await book.getContactPhones(contact.id)).toMatchObject([{ id: phone?.id }, { phone_number: "" }]);
  expect(await book.findPhoneByNumber(null)).toMatchObject({ phone_number: "" });
  // A third way of writing the number finds the contact. The organization comes along through the
  // shared phone alone, for the last check finds no direct link between the two.
  expect(await book.getContactsByPhoneWithOrganizations("80291234567")).toMatchObject([
    { name: "Анна", organizations: [{ name: "Ромашка" }] },
  ]);
  expect(await book.getContactOrganizations(contact.id)).toEqual([]);
});

test("a link that exists is silent, one that cannot be made is logged", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { book } = await openBook();
  const contact = await book.createContact({ name: "Анна", phones: ["123"] });
  await book.addPhoneToContact(contact.id, "123");
  expect(warn).not.toHaveBeenCalled();
  expect(await book.getContactPhones(contact.id)).toHaveLength(1);

  // The call resolves although the write fails, so the log is the place where the failure shows.
  await book.addContactToOrganization(contact.id, 404);
  expect(warn).toHaveBeenCalledWith(
    "[DatabaseService] SQL write failed (addContactToOrganization):",
    expect.objectContaining({ message: expect.stringContaining("FOREIGN KEY") }),
  );
});

test("an update changes only what it names", async () => {
  const { book } = await openBook();
  const { id } = await book.createPhone("111", { source: "import" });
  await book.updatePhone(id, { phone_number: "222", is_active: false });
  // Still found under "111", because the update names phone_number and leaves the normalized
  // number, which the lookup uses, as it was.
  expect(await book.findPhoneByNumber("111")).toMatchObject({
    phone_number: "222",
    is_active: false,
    metadata: { source: "import" },
  });
});

test("deleting goes on without a backup and keeps what others use", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { db, book, createBackup } = await openBook();
  const organization = await book.createOrganization({ name: "Ромашка", phones: ["123"] });
  const contact = await book.createContact({
    name: "Анна",
    phones: ["123"],
    organization_ids: [organization?.id ?? 0],
  });
  // From here on every backup fails, and both deletions must go through all the same.
  createBackup.mockRejectedValue(new Error("disk full"));
  await book.deleteOrganization(organization?.id ?? 0);
  expect(await book.getOrganizations()).toEqual([]);
  // The phone was shared with the deleted organization and stays, since the contact still uses it.
  expect(await book.getContactPhones(contact.id)).toHaveLength(1);

  // Gives the recording a call to belong to, and a row that clearAll has to spare.
  await db.runAsync("INSERT INTO call_logs (id, uuid, created_at, updated_at) VALUES (1, 'c', '', '')");
  await book.createCallRecording({ call_id: 1, duration: 5 });
  await book.clearAll();
  // One attempt for the organization and one for clearAll.
  expect(createBackup).toHaveBeenCalledTimes(2);
  expect(await book.buildSnapshot()).toMatchObject({ contacts: [], phones: [], callRecordings: [] });
  expect(await db.getAllAsync("SELECT id FROM call_logs")).toEqual([{ id: 1 }]);
});

test("rows made in one millisecond have ids of their own", async () => {
  onTestFinished(() => void vi.useRealTimers());
  const { book } = await openBook();
  // Without faked timers this sets only the date, so the database's asynchronous work goes on as
  // usual.
  vi.setSystemTime(7);
  const ids = [(await book.createPhone("1")).id, (await book.createPhone("2")).id];
  vi.setSystemTime(8);
  ids.push((await book.createPhone("3")).id);
  // An id is the millisecond times 1000 plus a counter: 7 gives 7000 and then 7001, and 8 starts
  // again at 8000.
  expect(ids).toEqual([7000, 7001, 8000]);
});
