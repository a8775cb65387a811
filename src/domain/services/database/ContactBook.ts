/*
 * Keeps phones, contacts, organizations, the links between them and the call recordings in the
 * tables of one shared database. A phone is a row of its own, tied to people and organizations
 * through link tables, so one number can belong to several of both. A number given as text is
 * brought into its normalized form and looked up by that; adding it to an owner reuses the phone
 * found or creates one, then links it. Phone rows are decoded before they are returned, except in
 * the snapshot. Deleting a contact or an organization, or clearing the book, first tries to make a
 * backup.
 */
import { randomUUID } from "node:crypto";
import type { SQLiteDatabase, SQLiteValue } from "../../../platform/SQLite.ts";
import { insertRow } from "../../db/insertRow.ts";

/**
 * Rows made here hold ISO 8601 texts in UTC, so sorting by the text also sorts by time.
 */
type Times = { created_at: string; updated_at: string };

export type Phone = Times & {
  id: number;
  uuid: string;
  phone_number: string;
  /**
   * Lookups by number compare this field and not phone_number, which keeps the number as it was
   * given.
   */
  normalized_number: string;
  is_active: boolean;
  metadata: Record<string, unknown>;
};

/** An absent number is looked up as an empty one. */
type PhoneNumber = string | null | undefined;

/**
 * The phone as the table holds it: SQLite has no boolean and no object type, so the flag is a
 * number and the metadata is JSON text. decodePhoneRow turns it into a Phone.
 */
type PhoneRow = Omit<Phone, "is_active" | "metadata"> & { is_active: number; metadata: string | null };

type BookRow = Times & {
  id: number;
  uuid: string;
  name: string;
  /**
   * The queries of this class do not filter by this column, and its delete methods remove the row
   * itself instead of setting a time here.
   */
  deleted_at: string | null;
  sync_state: "synced" | "pending" | "dirty";
  owner_user_id: number | null;
};

export type ContactRow = BookRow & { position: string | null };
export type OrganizationRow = BookRow & { inn: string | null };
/**
 * An organization with its links already followed, as #buildOrgObject puts it together. Its phones
 * leave out blank numbers.
 */
export type Organization = OrganizationRow & { phones: Phone[]; contacts: ContactRow[] };

/**
 * Two names differ from the table, where call_id is call_log_id and duration is duration_seconds.
 */
export type CallRecording = {
  id: number;
  uuid: string;
  call_id: number | null;
  file_path: string | null;
  duration: number | null;
  created_at: string;
};

type Needs = {
  openSharedDb: () => Promise<SQLiteDatabase>;
  createBackup: () => Promise<{ fileName: string }>;
};

/**
 * The table name in front is needed for the joins: the link tables have id, uuid and created_at
 * columns too, and a bare name would be ambiguous there.
 */
const PHONE_COLUMNS = [
  "id",
  "uuid",
  "phone_number",
  "normalized_number",
  "is_active",
  "metadata",
  "created_at",
  "updated_at",
]
  .map((column) => `phones.${column}`)
  .join(", ");

/**
 * The aliases give the rows the field names of CallRecording, so they need no decoding afterwards.
 */
const RECORDING_COLUMNS =
  "id, uuid, call_log_id AS call_id, file_path, duration_seconds AS duration, created_at";

/** Phone numbers, people and organizations of this computer, whatever group a window belongs to. */
export class ContactBook {
  /**
   * Each method that runs SQL asks for the database itself instead of keeping the handle, so it
   * works on whatever is open at the time of the call.
   */
  readonly #openDb: () => Promise<SQLiteDatabase>;
  readonly #createBackup: Needs["createBackup"];
  /**
   * With the counter below, this keeps apart the ids made in one millisecond. Both belong to the
   * instance, so two books writing to the same tables would not know of each other's ids.
   */
  #lastIdMs = 0;
  #idCounter = 0;

  constructor({ openSharedDb, createBackup }: Needs) {
    this.#openDb = openSharedDb;
    this.#createBackup = createBackup;
  }

  // Phones

  async createPhone(number: string, metadata: Record<string, unknown> = {}): Promise<Phone> {
    // No search for an existing phone happens here. Callers that want to reuse one look first, as
    // addPhoneToOrganization and addPhoneToContact do.
    const db = await this.#openDb();
    const phone: Phone = {
      ...this.#newRow(),
      phone_number: number,
      normalized_number: normalizePhone(number),
      is_active: true,
      metadata,
    };
    // The table gets the metadata as JSON text, while the caller gets back the object that was
    // passed in.
    await insertRow(db, "phones", { ...phone, metadata: JSON.stringify(metadata) });
    console.log("[DatabaseService] Created phone:", phone.id, phone.uuid, number);
    return phone;
  }

  /** Finds a number in any way of writing it. */
  async findPhoneByNumber(number: PhoneNumber): Promise<Phone | null> {
    const db = await this.#openDb();
    // Where several phones share a normalized form, this returns just one of them, and the query
    // sets no order among them.
    const row = await db.getFirstAsync<PhoneRow>(
      `SELECT ${PHONE_COLUMNS} FROM phones WHERE normalized_number = ?`,
      [normalizePhone(number)],
    );
    return row && decodePhoneRow(row);
  }

  async getAllPhones(): Promise<Phone[]> {
    const db = await this.#openDb();
    const rows = await db.getAllAsync<PhoneRow>(`SELECT ${PHONE_COLUMNS} FROM phones ORDER BY created_at`);
    return rows.map(decodePhoneRow);
  }

  async getPhoneById(id: number): Promise<Phone | null> {
    const db = await this.#openDb();
    // A fractional id is rounded down before the lookup, so 12.7 finds the phone with id 12.
    const row = await db.getFirstAsync<PhoneRow>(`SELECT ${PHONE_COLUMNS} FROM phones WHERE id = ?`, [
      Math.floor(id),
    ]);
    return row && decodePhoneRow(row);
  }

  /** Changes what the updates name. A new number keeps the old normalized form unless that is given too. */
  async updatePhone(
    id: number,
    updates: Partial<Pick<Phone, "phone_number" | "normalized_number" | "is_active" | "metadata">>,
  ): Promise<Phone | null> {
    const db = await this.#openDb();
    // The test is whether a key is present, not whether it has a value. Spreading false adds
    // nothing, so { phone_number: "1" } sets only phone_number and updated_at. A key that is
    // present with undefined still counts: is_active then becomes false and metadata an empty
    // object.
    await updateRow(db, "phones", id, {
      ...("phone_number" in updates && { phone_number: updates.phone_number }),
      ...("normalized_number" in updates && { normalized_number: updates.normalized_number }),
      ...("is_active" in updates && { is_active: Boolean(updates.is_active) }),
      ...("metadata" in updates && { metadata: JSON.stringify(updates.metadata || {}) }),
    });
    // Reading the row again returns the stored state, and null when no phone has this id.
    return this.getPhoneById(id);
  }

  async deletePhone(id: number) {
    const db = await this.#openDb();
    // The links go before the phone, so no link is left pointing at a phone that is gone. If one
    // of the first two statements fails, the phone itself is still there.
    await db.runAsync("DELETE FROM organization_phones WHERE phone_id = ?", [id]);
    await db.runAsync("DELETE FROM contact_phones WHERE phone_id = ?", [id]);
    await db.runAsync("DELETE FROM phones WHERE id = ?", [id]);
  }

  // Organizations

  async createOrganization(input: {
    uuid?: string;
    name: string;
    inn?: string | null;
    phones?: string[];
  }): Promise<Organization | null> {
    const db = await this.#openDb();
    const row = this.#newRow(input.uuid);
    // An empty inn is stored as null, the same as one that was not given.
    await insertRow(db, "organizations", { ...row, name: input.name, inn: input.inn || null });
    // The numbers are added one after another on purpose. If a new number is listed twice, the
    // second round finds the phone that the first one created; side by side, both would find
    // nothing and create one each.
    for (const number of input.phones ?? []) await this.addPhoneToOrganization(row.id, number);
    return this.getOrganizationById(row.id);
  }

  async getOrganizations(): Promise<Organization[]> {
    const db = await this.#openDb();
    const rows = await db.getAllAsync<OrganizationRow>("SELECT * FROM organizations ORDER BY name");
    // Each organization takes two more queries, for its phones and its contacts. Promise.all keeps
    // the order by name, whichever of them finishes first.
    return Promise.all(rows.map((row) => this.#buildOrgObject(row)));
  }

  async getOrganizationById(id: number): Promise<Organization | null> {
    const db = await this.#openDb();
    const row = await db.getFirstAsync<OrganizationRow>("SELECT * FROM organizations WHERE id = ?", [id]);
    return row && this.#buildOrgObject(row);
  }

  /**
   * Returns the plain rows, without phones and contacts. DISTINCT keeps an organization from
   * appearing twice when two of its phones have the same normalized form.
   */
  async getOrganizationsByPhone(number: PhoneNumber): Promise<OrganizationRow[]> {
    const db = await this.#openDb();
    return db.getAllAsync(
      `SELECT DISTINCT organizations.* FROM organizations
       JOIN organization_phones ON organization_phones.organization_id = organizations.id
       JOIN phones ON phones.id = organization_phones.phone_id
       WHERE phones.normalized_number = ?`,
      [normalizePhone(number)],
    );
  }

  async updateOrganization(id: number, { name, inn }: { name: string; inn?: string | null }) {
    const db = await this.#openDb();
    await updateRow(db, "organizations", id, { name, inn });
    return this.getOrganizationById(id);
  }

  /** Its phones and contacts stay in the book. */
  async deleteOrganization(id: number) {
    // The backup is awaited before the first DELETE, so it still contains the organization and its
    // links.
    await this.#backUpBefore("deleteOrganization:", "deleting organization:", id);
    const db = await this.#openDb();
    await db.runAsync("DELETE FROM organization_phones WHERE organization_id = ?", [id]);
    await db.runAsync("DELETE FROM contact_organizations WHERE organization_id = ?", [id]);
    await db.runAsync("DELETE FROM organizations WHERE id = ?", [id]);
    console.log("[DatabaseService] Deleted organization:", id);
  }

  async addPhoneToOrganization(organizationId: number, number: string): Promise<Phone> {
    // The lookup goes by the normalized form, so a number written differently leads to the phone
    // already in the book, which keeps its first spelling.
    const phone = (await this.findPhoneByNumber(number)) ?? (await this.createPhone(number));
    const link = { organization_id: organizationId, phone_id: phone.id };
    // A link that could not be written is only logged, so the phone is returned in that case too.
    await this.#link("organization_phones", link, "addPhoneToOrganization");
    return phone;
  }

  /**
   * Only the link is removed; the phone stays in the book, where contacts and other organizations
   * may use it. The result is the organization as it is afterwards, or null if there is none with
   * this id.
   */
  async removePhoneFromOrganization(organizationId: number, number: PhoneNumber) {
    const phone = await this.findPhoneByNumber(number);
    const db = await this.#openDb();
    await db.runAsync("DELETE FROM organization_phones WHERE organization_id = ? AND phone_id = ?", [
      organizationId,
      phone?.id,
    ]);
    return this.getOrganizationById(organizationId);
  }

  async getOrganizationPhones(organizationId: number): Promise<Phone[]> {
    const db = await this.#openDb();
    const rows = await db.getAllAsync<PhoneRow>(
      `SELECT ${PHONE_COLUMNS} FROM phones JOIN organization_phones ON phone_id = phones.id
       WHERE organization_id = ?`,
      [organizationId],
    );
    // Phones whose number is empty or only spaces are dropped here, after the query. Their rows
    // and links remain in the database.
    return rows.filter(({ phone_number }) => phone_number.trim()).map(decodePhoneRow);
  }

  async getOrganizationContacts(organizationId: number): Promise<ContactRow[]> {
    const db = await this.#openDb();
    return db.getAllAsync(
      `SELECT contacts.* FROM contacts JOIN contact_organizations ON contact_id = contacts.id
       WHERE organization_id = ?`,
      [organizationId],
    );
  }

  // Contacts

  async createContact(input: {
    uuid?: string;
    name: string;
    phones?: string[];
    organization_ids?: number[];
  }) {
    const db = await this.#openDb();
    // This object is also the return value: it holds what was written for the contact itself,
    // without position, phones or organizations.
    const contact = { ...this.#newRow(input.uuid), name: input.name };
    await insertRow(db, "contacts", contact);
    // One at a time, for the same reason as in createOrganization: a number listed twice must find
    // the phone made a moment before.
    for (const number of input.phones ?? []) await this.addPhoneToContact(contact.id, number);
    for (const id of input.organization_ids ?? []) await this.addContactToOrganization(contact.id, id);
    return contact;
  }

  async getContacts(): Promise<ContactRow[]> {
    const db = await this.#openDb();
    return db.getAllAsync("SELECT * FROM contacts ORDER BY name");
  }

  async getContactById(id: number): Promise<ContactRow | null> {
    const db = await this.#openDb();
    return db.getFirstAsync("SELECT * FROM contacts WHERE id = ?", [id]);
  }

  /**
   * DISTINCT matters when a contact has two phones with the same normalized form, which would
   * otherwise list that contact twice.
   */
  async getContactsByPhone(number: PhoneNumber): Promise<ContactRow[]> {
    const db = await this.#openDb();
    return db.getAllAsync(
      `SELECT DISTINCT contacts.* FROM contacts
       JOIN contact_phones ON contact_phones.contact_id = contacts.id
       JOIN phones ON phones.id = contact_phones.phone_id
       WHERE phones.normalized_number = ?`,
      [normalizePhone(number)],
    );
  }

  /** The organizations are those that share a number with the contact. */
  async getContactsByPhoneWithOrganizations(number: PhoneNumber) {
    const db = await this.#openDb();
    const contacts = await this.getContactsByPhone(number);
    // The inner query starts from the contact and not from the number searched for, so all phones
    // of the contact count. If a contact has numbers A and B and an organization has only B, a
    // search for A still lists that organization. Links in contact_organizations play no part.
    return Promise.all(
      contacts.map(async (contact) => ({
        ...contact,
        organizations: await db.getAllAsync<OrganizationRow>(
          `SELECT DISTINCT organizations.* FROM organizations
           JOIN organization_phones ON organization_phones.organization_id = organizations.id
           JOIN contact_phones ON contact_phones.phone_id = organization_phones.phone_id
           WHERE contact_phones.contact_id = ?`,
          [contact.id],
        ),
      })),
    );
  }

  async updateContact(id: number, { name, position }: { name: string; position?: string | null }) {
    const db = await this.#openDb();
    await updateRow(db, "contacts", id, { name, position });
    return this.getContactById(id);
  }

  /** Its phones stay in the book. */
  async deleteContact(id: number) {
    // This has to finish before the deletes below, or the backup could lack the contact or some of
    // its links.
    await this.#backUpBefore("deleteContact:", "deleting contact:", id);
    const db = await this.#openDb();
    await db.runAsync("DELETE FROM contact_phones WHERE contact_id = ?", [id]);
    await db.runAsync("DELETE FROM contact_organizations WHERE contact_id = ?", [id]);
    await db.runAsync("DELETE FROM contacts WHERE id = ?", [id]);
    console.log("[DatabaseService] Deleted contact:", id);
  }

  async addPhoneToContact(contactId: number, number: string): Promise<Phone> {
    // As with organizations, a phone that matches in normalized form is shared and not copied, so
    // later changes to it show for each of its owners.
    const phone = (await this.findPhoneByNumber(number)) ?? (await this.createPhone(number));
    const link = { contact_id: contactId, phone_id: phone.id };
    await this.#link("contact_phones", link, "addPhoneToContact");
    return phone;
  }

  /**
   * Only the link goes, and unlike removePhoneFromOrganization this returns nothing.
   */
  async removePhoneFromContact(contactId: number, number: PhoneNumber) {
    const phone = await this.findPhoneByNumber(number);
    const db = await this.#openDb();
    await db.runAsync("DELETE FROM contact_phones WHERE contact_id = ? AND phone_id = ?", [
      contactId,
      phone?.id,
    ]);
  }

  /** Numbers that are blank come along, unlike those of an organization. */
  async getContactPhones(contactId: number): Promise<Phone[]> {
    const db = await this.#openDb();
    const rows = await db.getAllAsync<PhoneRow>(
      `SELECT ${PHONE_COLUMNS} FROM phones JOIN contact_phones ON phone_id = phones.id WHERE contact_id = ?`,
      [contactId],
    );
    return rows.map(decodePhoneRow);
  }

  async addContactToOrganization(contactId: number, organizationId: number) {
    const link = { contact_id: contactId, organization_id: organizationId };
    await this.#link("contact_organizations", link, "addContactToOrganization");
  }

  async removeContactFromOrganization(contactId: number, organizationId: number) {
    const db = await this.#openDb();
    await db.runAsync("DELETE FROM contact_organizations WHERE contact_id = ? AND organization_id = ?", [
      contactId,
      organizationId,
    ]);
  }

  /**
   * Gives ids from the explicit links only. Organizations that merely share a number with the
   * contact come from getContactsByPhoneWithOrganizations.
   */
  async getContactOrganizations(contactId: number): Promise<number[]> {
    const db = await this.#openDb();
    const links = await db.getAllAsync<{ organization_id: number }>(
      "SELECT organization_id FROM contact_organizations WHERE contact_id = ?",
      [contactId],
    );
    return links.map((link) => link.organization_id);
  }

  // Call recordings and the whole book

  async createCallRecording(input: {
    call_id?: number | null;
    file_path?: string | null;
    remote_url?: string | null;
    duration?: number | null;
  }): Promise<CallRecording> {
    const db = await this.#openDb();
    const row = this.#newRow();
    // The input is translated to the column names here, the reverse of what RECORDING_COLUMNS does
    // on reading. The remote_url is stored but is not part of the CallRecording returned.
    await insertRow(db, "call_recordings", {
      ...row,
      call_log_id: input.call_id,
      file_path: input.file_path,
      remote_url: input.remote_url,
      duration_seconds: input.duration,
    });
    return {
      id: row.id,
      uuid: row.uuid,
      call_id: input.call_id ?? null,
      file_path: input.file_path ?? null,
      duration: input.duration || null,
      created_at: row.created_at,
    };
  }

  async getCallRecordings(callId: number): Promise<CallRecording[]> {
    const db = await this.#openDb();
    return db.getAllAsync(`SELECT ${RECORDING_COLUMNS} FROM call_recordings WHERE call_log_id = ?`, [callId]);
  }

  /** The whole book in the form of the file that earlier versions kept. */
  async buildSnapshot() {
    const db = await this.#openDb();
    // The rows are handed over as stored: phones keep is_active as a number and metadata as JSON
    // text. The queries run one after another, not inside a transaction.
    return {
      organizations: await db.getAllAsync<OrganizationRow>("SELECT * FROM organizations"),
      phones: await db.getAllAsync<PhoneRow>(`SELECT ${PHONE_COLUMNS} FROM phones`),
      organizationPhones: await db.getAllAsync(
        "SELECT id, uuid, organization_id, phone_id, created_at FROM organization_phones",
      ),
      contacts: await db.getAllAsync<ContactRow>("SELECT * FROM contacts"),
      contactPhones: await db.getAllAsync(
        "SELECT id, uuid, contact_id, phone_id, created_at FROM contact_phones",
      ),
      contactOrganizations: await db.getAllAsync(
        "SELECT id, uuid, contact_id, organization_id, created_at FROM contact_organizations",
      ),
      callRecordings: await db.getAllAsync<CallRecording>(`SELECT ${RECORDING_COLUMNS} FROM call_recordings`),
    };
  }

  async clearAll() {
    await this.#backUpBefore("clearAll():", "clearAll():");
    const db = await this.#openDb();
    // The link tables are emptied before the tables they point to, in the same order as in the
    // single deletes.
    await db.execAsync(`
      DELETE FROM contact_organizations;
      DELETE FROM contact_phones;
      DELETE FROM organization_phones;
      DELETE FROM call_recordings;
      DELETE FROM contacts;
      DELETE FROM organizations;
      DELETE FROM phones;
    `);
    console.log("[DatabaseService] SQL tables cleared");
  }

  async #buildOrgObject(row: OrganizationRow): Promise<Organization> {
    return {
      ...row,
      phones: await this.getOrganizationPhones(row.id),
      contacts: await this.getOrganizationContacts(row.id),
    };
  }

  /** A link that exists is fine; one that cannot be made is logged, and what was made before it stays. */
  async #link(table: string, ends: Record<string, number>, operation: string) {
    // Opening the database stands outside the try, so a database that cannot be opened rejects the
    // call instead of being logged as a failed link.
    const db = await this.#openDb();
    const columns = Object.keys(ends).join(", ");
    try {
      // ends must hold exactly two columns, since the statement has four placeholders and the uuid
      // and time fill the last two. Object.keys and Object.values go in the same order, so names
      // and values match. SQLite accepts this ON CONFLICT only if the table has a unique
      // constraint or index on just these two columns. Table and column names become part of the
      // SQL text and must come from the code, not from input.
      await db.runAsync(
        `INSERT INTO ${table} (${columns}, uuid, created_at) VALUES (?, ?, ?, ?)
         ON CONFLICT (${columns}) DO NOTHING`,
        [...Object.values(ends), randomUUID(), new Date().toISOString()],
      );
    } catch (error) {
      console.warn(`[DatabaseService] SQL write failed (${operation}):`, error);
    }
  }

  /** A backup that fails does not keep the user from deleting. */
  async #backUpBefore(operation: string, description: string, ...ids: number[]) {
    try {
      // The ids appear only in the log line. Callers await this method, so their deletes start
      // after the backup has succeeded or failed.
      const { fileName } = await this.#createBackup();
      console.log(`[DatabaseService] ✅ Automatic backup before ${description}`, ...ids, fileName);
    } catch (error) {
      console.error(`[DatabaseService] ⚠️ Failed to create backup before ${operation}`, error);
    }
  }

  #newRow(uuid?: string) {
    // One reading of the clock serves both times, so a row that was never changed has equal
    // created_at and updated_at.
    const now = new Date().toISOString();
    return { id: this.#nextId(), uuid: uuid || randomUUID(), created_at: now, updated_at: now };
  }

  /** Grows with the time, also for rows made in the same millisecond. */
  #nextId() {
    const now = Date.now();
    this.#idCounter = now === this.#lastIdMs ? this.#idCounter + 1 : 0;
    this.#lastIdMs = now;
    // At 1773480605042 ms the first id is 1773480605042000 and the next one in that millisecond
    // ends in 001. Such values are around 1.8e15, below the 9.007e15 up to which a JavaScript
    // number holds integers exactly.
    return now * 1000 + this.#idCounter;
  }
}

async function updateRow(
  db: SQLiteDatabase,
  table: string,
  id: number,
  changes: Record<string, SQLiteValue>,
) {
  // updated_at comes last, so it replaces any value in changes and leaves at least one assignment
  // even when changes is empty. Each key of changes becomes an assignment, whatever its value.
  const row = { ...changes, updated_at: new Date().toISOString() };
  const assignments = Object.keys(row).map((column) => `${column} = ?`);
  // For name and inn this gives "SET name = ?, inn = ?, updated_at = ? WHERE id = ?". The values
  // follow the order of the keys, and the id must be bound last.
  await db.runAsync(`UPDATE ${table} SET ${assignments.join(", ")} WHERE id = ?`, [
    ...Object.values(row),
    id,
  ]);
}

/** One form for all ways of writing a number: digits with the country first. */
function normalizePhone(number: PhoneNumber) {
  // "8 (029) 123-45-67" becomes 80291234567 and then 375291234567, the same as "+375 29
  // 123-45-67". The plus is taken off after the spaces and brackets, so it is also found when one
  // of those stood before it.
  const digits = (number ?? "").replace(/[\s()-]/g, "").replace(/^\+/, "");
  return digits.startsWith("80") ? `375${digits.slice(2)}` : digits;
}

/**
 * Only the number 1 counts as active; 0 and null both give false.
 */
function decodePhoneRow({ is_active, metadata, ...phone }: PhoneRow): Phone {
  return { ...phone, is_active: is_active === 1, metadata: parseMetadata(metadata) };
}

/**
 * Missing, empty or broken JSON gives an empty object, so one bad row does not make a whole list
 * of phones fail. The stored text is not changed by this.
 */
function parseMetadata(text: string | null): Phone["metadata"] {
  try {
    return JSON.parse(text || "{}");
  } catch {
    return {};
  }
}
