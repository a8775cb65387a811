/*
 * Builds the office group from `group.json` and `answers.json`, with the bytes of its documents
 * read from the folder beside them. The JSON refers to people, documents and tags by name and to
 * most times by their distance from now; the helpers turn these into ids and dates. Order matters:
 * people come first, then documents, because conferences, dialogs and ready answers look documents
 * up by title. A person or document that isn't found stops the build with an error.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { addConference, type Conference } from "./conferences.ts";
import { addDialog, addMessage } from "./dialogs.ts";
import { typeOf } from "./documentFiles.ts";
import { addDocument, addVersion, chunksOf } from "./documents.ts";
import { addEditRound, type Edit } from "./edits.ts";
import type { ReadyAnswer } from "./findAnswer.ts";
import { emptyGroup, type Group } from "./Group.ts";
import { addPastRecording, fill, stable } from "./sampleContent.ts";
import { addPeople } from "./sampleGroups.ts";
import { linkTags } from "./tags.ts";
import type { Role } from "./users.ts";

type OfficeFile = {
  filename: string;
  created_days_ago: number;
  /**
   * The name of one of the office's people, spelled exactly as in `people`.
   */
  actor: string;
  /** Null where the service could not read the file. */
  content: string | null;
};

type OfficeDocument = OfficeFile & {
  title: string;
  description: string;
  tags: string[];
  /** Without it the assistant knows the document. */
  status?: "processing" | "failed";
  graph_error?: string;
  /**
   * Oldest first. The document's own entry is the newest version and is not repeated here.
   */
  earlier_versions?: OfficeFile[];
  /** What the assistant has changed in the file. */
  edits?: Edit[];
};

type OfficeConference = Pick<
  Conference,
  "title" | "description" | "status" | "duration_minutes" | "access_level"
> & {
  /**
   * When this is given, the two scheduling fields below don't count towards the start time.
   */
  started_minutes_ago?: number;
  scheduled_in_days?: number;
  /** In the zone of the service. */
  scheduled_time?: string;
  /**
   * Names; the first one becomes the owner.
   */
  moderators: string[];
  watchers: string[];
  recording?: { duration_seconds: number; participants_count: number; transcript: string };
};

type QuotedDocument = { title: string; text: string };

type OfficeDialog = {
  title: string;
  user: string;
  created_days_ago: number;
  messages: { role: "user" | "assistant"; content: string; sources?: QuotedDocument[] }[];
};

type Office = {
  short_name: string;
  display_name: string;
  people: { name: string; email: string; role: Role["name"] }[];
  tags: { name: string; description?: string; parent?: string }[];
  articles: { title: string; tags: string[]; created_days_ago: number; content: string }[];
  documents: OfficeDocument[];
  conferences: OfficeConference[];
  dialogs: OfficeDialog[];
};

/**
 * In the file a source is just a title and a text; `sourcesOf` adds the id and the score.
 */
type OfficeAnswers = { answers: (ReadyAnswer & { sources: QuotedDocument[] })[]; otherwise: string };

const FOLDER = join(import.meta.dirname, "office");
const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

/** A furniture workshop with everything that a group can have. Its days count back from today. */
export function officeGroup() {
  const office: Office = readJson("group.json");
  const group = emptyGroup(office.short_name, office.display_name);
  addPeople(
    group,
    office.people.map(({ name, email, role }) => [name, email.replace("@example.org", ""), role]),
    "2024-03-11",
  );
  const articles = office.articles.map(({ content, created_days_ago, ...article }) => ({
    ...article,
    text: content,
    day: dayFromNow(-created_days_ago),
  }));
  // Only tags and articles go through `fill`. The other three need versions, recordings or
  // sources, so the functions below add them.
  fill(group, { tags: office.tags, articles, documents: [], dialogs: [], conferences: [] });
  for (const document of office.documents) addOfficeDocument(group, document);
  for (const conference of office.conferences) addOfficeConference(group, conference);
  for (const dialog of office.dialogs) addOfficeDialog(group, dialog);
  const { answers, otherwise }: OfficeAnswers = readJson("answers.json");
  // The last answer has no keywords, so it matches whatever is asked, and `findAnswer` sorts it
  // behind all that have some. It is what remains when no document can be quoted either.
  group.readyAnswers = [
    ...answers.map((ready) => ({ ...ready, sources: sourcesOf(group, ready.sources) })),
    { keywords: [], answer: otherwise, sources: [] },
  ];
  // Set once all documents are in: `findAnswer` takes any document with a higher id for one added
  // later and quotes it before the ready answers. This relies on ids that count up from 1.
  group.lastReadyDocument = group.documents.length;
  return group;
}

function addOfficeDocument(group: Group, document: OfficeDocument) {
  const { title, description, tags, status, graph_error, content, earlier_versions = [], edits } = document;
  // With earlier versions A and B, `first` is A and `later` is B and the document itself. Without
  // any, `first` is the document and `later` is empty.
  const [first = document, ...later] = [...earlier_versions, document];
  // The document is created on the day of its oldest version and changed on the day of its newest.
  // Both calls get the same name, so the time of day they pass on is the same too, unless one of
  // the days is today.
  const { created } = momentsOf(group, `document ${title}`, first.created_days_ago);
  const { created: changed, uuid } = momentsOf(group, `document ${title}`, document.created_days_ago);
  const isKnown = status === undefined;
  const row = addDocument(
    group,
    {
      uuid,
      title,
      description,
      graph_error,
      graph_indexed: isKnown,
      graph_indexed_at: isKnown ? changed : null,
      gav_indexed_at: isKnown ? changed : null,
      graph_chunk_count: isKnown ? chunksOf(content).length : null,
      has_embedding: isKnown,
      created,
    },
    readFile(first),
    personOf(group, first.actor),
  );
  for (const version of later) {
    addVersion(row, readFile(version), "after_reupload", personOf(group, version.actor)).created = changed;
  }
  // The service reads files by itself, whatever their format.
  for (const [index, version] of row.versions.entries())
    version.text = [first, ...later][index]?.content ?? null;
  // This has to follow the loop above: the edits are applied to the text set there, and the round
  // adds versions that have no entry in the list, which the loop would leave without text.
  // `row.content` is read afterwards, from whichever version is then the last.
  if (edits) addEditRound(row, edits, personOf(group, document.actor));
  // A running job makes `describe` say that the document is still being read; a failed one lets it
  // go on to `graph_error`.
  row.jobs = status ? [{ status: status === "processing" ? "running" : status }] : [];
  row.content = row.versions.at(-1)?.text ?? null;
  row.updated_at = changed;
  // A tag name that the group doesn't have is passed over silently, unlike an unknown person.
  linkTags(
    group,
    "documents",
    row.id,
    group.tags.filter(({ name }) => tags.includes(name)).map(({ id }) => id),
  );
}

function addOfficeConference(group: Group, conference: OfficeConference) {
  const {
    started_minutes_ago,
    scheduled_in_days,
    scheduled_time,
    moderators,
    watchers,
    recording,
    ...fields
  } = conference;
  // A conference without `started_minutes_ago` needs `scheduled_time`, or the date doesn't parse
  // and `toISOString` throws. A time of 10:00 is stored as 07:00 UTC on the chosen day.
  const scheduled =
    started_minutes_ago === undefined
      ? Date.parse(`${dayFromNow(scheduled_in_days ?? 0)}T${scheduled_time}:00+03:00`)
      : Date.now() - started_minutes_ago * MINUTE_MS;
  const moderator_ids = moderators.map((name) => personOf(group, name).id);
  // Created a week before the scheduled day, but yesterday at the latest: 4 days ago for one in 3
  // days, 1 day ago for one in 10.
  const row = addConference(group, {
    ...fields,
    ...momentsOf(group, `conference ${fields.title}`, Math.max(1, 7 - (scheduled_in_days ?? 0))),
    owner_id: moderator_ids[0] ?? 1,
    scheduled_at: new Date(scheduled).toISOString(),
    moderator_ids,
    watcher_ids: watchers.map((name) => personOf(group, name).id),
  });
  if (!recording) return;
  const { transcript, ...facts } = recording;
  // The transcript is given as the title of a document, which must already be in the group.
  const document_id = documentIdOf(group, transcript);
  addPastRecording(group, row, { ...facts, transcript: { document_id, status: "ready", progress: null } });
}

function addOfficeDialog(group: Group, { title, user, created_days_ago, messages }: OfficeDialog) {
  const facts = momentsOf(group, `dialog ${title}`, created_days_ago);
  const dialog = addDialog(group, { title, user_id: personOf(group, user).id, ...facts });
  for (const [index, { role, content, sources }] of messages.entries()) {
    const message = addMessage(group, dialog, { role, content });
    const { uuid } = momentsOf(group, `${title} ${index}`, created_days_ago);
    // Messages are a minute apart, the first at the moment the dialog was created, and
    // `updated_at` ends up at the last of them.
    const created = new Date(Date.parse(facts.created) + index * MINUTE_MS).toISOString();
    Object.assign(message, { uuid, created, sources: sources ? sourcesOf(group, sources) : null });
    dialog.updated_at = created;
  }
}

const readJson = (name: string) => JSON.parse(readFileSync(join(FOLDER, name), "utf8"));

/** The best one comes first. */
function sourcesOf(group: Group, quotes: QuotedDocument[]) {
  // Scores fall by 0.07 from 0.94, to 0.87 for the second quote, so the order in the file is the
  // ranking.
  return quotes.map(({ title, text }, index) => ({
    document_id: documentIdOf(group, title),
    title,
    text,
    score: 0.94 - index * 0.07,
  }));
}

function readFile({ filename }: OfficeFile) {
  return { filename, type: typeOf(filename), bytes: readFileSync(join(FOLDER, "documents", filename)) };
}

function personOf(group: Group, name: string) {
  const person = group.users.find((user) => user.name === name);
  if (!person) throw new Error(`Nobody in the office is called ${name}`);
  return person;
}

function documentIdOf(group: Group, title: string) {
  const document = group.documents.find((candidate) => candidate.title === title);
  if (!document) throw new Error(`The office has no document ${title}`);
  return document.id;
}

/** Identity and times of a thing, as `stable` gives them, at some time of a working day that is over by now. */
function momentsOf(group: Group, what: string, daysAgo: number) {
  // The length of the name picks the time, so it is the same in each run: 17 characters give
  // 07:59. Hours stay between 6 and 13. Something from today gets the present time instead, as the
  // picked one might still lie ahead.
  const hour = 6 + (what.length % 8);
  const time =
    daysAgo === 0 ? new Date().toISOString().slice(11, 16) : `${two(hour)}:${two((what.length * 7) % 60)}`;
  return stable(group, what, dayFromNow(-daysAgo), time);
}

/**
 * A calendar day in UTC; negative numbers lie in the past.
 */
const dayFromNow = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString().slice(0, 10);

const two = (part: number) => String(part).padStart(2, "0");
