/*
 * Turns a plain description of tags, documents, articles, dialogs and conferences into rows of a
 * group. The users have to be there first, because documents get an author and dialogs and
 * conferences an owner, and the tags come before the rows that name them. Identities and times are
 * derived from the short name of the group, a label and a day instead of chance and the clock.
 * Past recordings and long lists of documents can be added to a group separately.
 */
import { createHash } from "node:crypto";
import type { ServiceRecording } from "../../src/domain/services/client/conferences.ts";
import { addArticle } from "./articles.ts";
import { addConference, addRecording, type Conference } from "./conferences.ts";
import { addDialog, addMessage } from "./dialogs.ts";
import { addDocument, chunksOf } from "./documents.ts";
import type { Group } from "./Group.ts";
import { addTag, linkTags } from "./tags.ts";

/** What a group holds, in the words of its people. */
export type Content = {
  /**
   * A parent is given by name and has to stand earlier in the list than its children, since it is
   * looked up among the tags added so far.
   */
  tags: { name: string; description?: string; parent?: string }[];
  documents: { title: string; day: string; tags: string[]; file: string; text: string }[];
  articles: { title: string; day: string; tags: string[]; text: string }[];
  dialogs: { title: string; day: string; question: string; answer: string }[];
  conferences: (Partial<Conference> & { title: string; day: string })[];
};

/** Puts the content into a group whose users are there. */
export function fill(group: Group, content: Content) {
  // Gives undefined for a name that no tag bears; linkTags then looks for an id that reads
  // "undefined".
  const tagId = (name: string) => group.tags.find((tag) => tag.name === name)?.id;

  for (const { name, description = null, parent } of content.tags) {
    const tag = addTag(group, { name, description, ...stable(group, `tag ${name}`, "2025-03-03") });
    if (parent) linkTags(group, "tags", tag.id, [tagId(parent)]);
  }

  // The first user of the group is the author of all its documents; a group without users gives
  // null.
  const [author = null] = group.users;
  for (const { title, day, tags, file, text } of content.documents) {
    const facts = stable(group, `document ${title}`, day);
    const graph_indexed_at = facts.created;
    // The description is the first line that is neither empty nor a heading: "# Plan", an empty
    // line and "Sales grow" give "Sales grow". The time of indexing is that of creation, so the
    // document counts as read from the start and has nothing to wait for.
    const document = addDocument(
      group,
      {
        title,
        description: text.split("\n").find((line) => line && !line.startsWith("#")) ?? null,
        graph_indexed: true,
        graph_indexed_at,
        gav_indexed_at: graph_indexed_at,
        graph_chunk_count: chunksOf(text).length,
        has_embedding: true,
        ...facts,
      },
      {
        filename: file,
        type: file.endsWith(".md") ? "text/markdown" : "text/plain",
        bytes: Buffer.from(text),
      },
      author,
    );
    linkTags(group, "documents", document.id, tags.map(tagId));
  }

  for (const { title, day, tags, text } of content.articles) {
    const article = addArticle(group, {
      title,
      content: text,
      status: "published",
      access_level: "group_members",
      ...stable(group, `article ${title}`, day),
    });
    linkTags(group, "articles", article.id, tags.map(tagId));
  }

  // She is found by mailbox because her place in the list differs between the groups.
  const anna = group.users.find(({ email }) => email === "anna@example.org")?.id ?? 1;
  for (const { title, day, question, answer } of content.dialogs) {
    const facts = stable(group, `dialog ${title}`, day);
    const dialog = addDialog(group, { title, user_id: anna, ...facts });
    for (const [role, text] of [["user", question] as const, ["assistant", answer] as const]) {
      const message = addMessage(group, dialog, { role, content: text });
      // The role is part of the label, so the question and the answer get different uuids although
      // they share the title and the time.
      Object.assign(message, stable(group, `${title} ${role}`, day));
    }
    // Set after the messages, so that the dialog bears its own day whatever adding them did to
    // this field.
    dialog.updated_at = facts.updated_at;
  }

  for (const { day, ...fields } of content.conferences) {
    // The given fields come last and win over the derived owner, uuid and times.
    const conference = addConference(group, {
      owner_id: anna,
      ...stable(group, `conference ${fields.title}`, day),
      ...fields,
    });
    if (conference.status === "ended") addPastRecording(group, conference);
  }
}

/**
 * A field left out gets its default, but an explicit null stays null. A null duration counts as
 * zero seconds, so such a recording ends at the moment it starts.
 */
export function addPastRecording(
  group: Group,
  conference: Conference,
  { duration_seconds = 47 * 60, participants_count = 6, transcript = null }: Partial<ServiceRecording> = {},
) {
  const startedAt = conference.scheduled_at ?? conference.created;
  const seconds = duration_seconds ?? 0;
  // With the default of 47 * 60 = 2820 seconds, a start at 08:20 gives an end at 09:07.
  addRecording(group, conference, {
    bbb_record_id: `${createHash("sha1").update(conference.uuid).digest("hex")}-${Date.parse(startedAt)}`,
    started_at: startedAt,
    ended_at: new Date(Date.parse(startedAt) + seconds * 1000).toISOString(),
    duration_seconds,
    participants_count,
    transcript,
  });
}

/** For lists as long as those of a large office; each document says as much as five pages. */
export function addManyDocuments(group: Group, count: number) {
  // The group must already hold a document with text: with none, the division below gives
  // Infinity, which repeat answers with a RangeError.
  const text = group.documents.map(({ content }) => content).join("\n");
  // Repeats the text until it is long enough, then cuts it: 1800 characters are taken three times,
  // which makes 5400, and cut to 5000.
  const content = text.repeat(Math.ceil(5000 / text.length)).slice(0, 5000);
  for (let number = 1; number <= count; number++) {
    const file = {
      filename: `${number}.txt`,
      type: "text/plain",
      bytes: Buffer.from(`${number}. ${content}`),
    };
    addDocument(group, { title: `Приложение № ${number}`, graph_indexed: true }, file, null);
  }
}

/** The same identity at every start, so that a client that comes back knows its rows again. */
export function stable(group: Group, what: string, day: string, time = "08:20") {
  // The short name is hashed too, so the same label gives different uuids in different groups.
  // Within a group, a label has to be unique for the uuid to be so.
  const hash = createHash("sha1").update(`${group.short_name} ${what}`).digest("hex");
  // Digits 12 and 16 of the hash give way to a fixed 5 and 8, the version and variant digits of a
  // UUID, so that the result has a valid form.
  const uuid = [hash.slice(0, 8), hash.slice(8, 12), `5${hash.slice(13, 16)}`, `8${hash.slice(17, 20)}`];
  const created = `${day}T${time}:00.000Z`;
  return { uuid: [...uuid, hash.slice(20, 32)].join("-"), created, updated_at: created };
}
