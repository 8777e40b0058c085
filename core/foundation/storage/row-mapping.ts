// How the Store's rows become records. A damaged or missing value reads as its fallback; nothing here throws.

import { isRecord } from '../text/json.ts';
import { wordsInLength } from '../text/word-count.ts';
import type { MessageKind } from '../vocabulary/message-kinds.ts';
import type {
  Activity,
  Approval,
  Document,
  DocumentItem,
  DocumentSource,
  Feedback,
  FolderGrant,
  Group,
  GroupMember,
  Message,
  Note,
  Owner,
  Plugin,
  ProactiveSettings,
  Routine,
  Rule,
  SecretRecord,
  SessionRecord,
  Task,
  Trigger,
  Vorl,
} from '../vocabulary/records.ts';
import type { Row, SqlValue } from './database.ts';

/**
 * A column is undefined when the row doesn't have it at all, as when a query didn't select it. The
 * readers below treat that like NULL.
 */
type Column = SqlValue | undefined;

export function toJsonText(value: unknown): string {
  return JSON.stringify(value);
}

/** An object or a list only for a fallback of its kind. */
export function parseJsonOr<T>(text: unknown, fallback: T): T {
  // NULL and absent columns end here, as does anything else that isn't text, so JSON.parse only
  // gets strings.
  if (typeof text !== 'string') return fallback;
  try {
    // Only the outermost value is checked below. What lies inside is returned as it was stored and
    // isn't filled up from the fallback: '{"enabled":true}' read against a fallback of three
    // fields gives a record of one.
    const value = JSON.parse(text);
    // Both answers have to agree with the fallback's. For a fallback of [], the text '{"url":"a"}'
    // is a record where a list is due, so the caller gets []. For a fallback of {}, the text
    // 'null' is no record, so the caller gets {}.
    const isItsKind =
      isRecord(value) === isRecord(fallback) && Array.isArray(value) === Array.isArray(fallback);
    // A null fallback has no kind to compare with, so whatever parses is returned, be it a list, a
    // record or a bare number.
    return fallback === null || isItsKind ? value : fallback;
  } catch {
    // JSON.parse throws on text that was cut off, such as '{"enabled":tr'. Catching it here keeps
    // one bad column from costing the caller the whole row.
    return fallback;
  }
}

/** The column's text, taken as the kind of word that only the Store's callers write there. */
export function textOrEmpty<T extends string = string>(value: Column): T {
  // Only null and undefined become the empty string. A number is written out, so 0 gives '0'. The
  // cast checks nothing: a word outside T passes through, and a mapper that must not let that
  // happen has to compare the value itself, as groupFromRow does.
  return String(value ?? '') as T;
}

/**
 * Keeps "no value" apart from an empty text: NULL and an absent column give null, while '' stays
 * ''.
 */
export function textOrNull<T extends string = string>(value: Column): T | null {
  return value == null ? null : textOrEmpty<T>(value);
}

/**
 * Only 1 counts as set, as a number or as the text '1'. NULL turns into 0 and an absent column
 * into NaN, so both read as false, and so does 2.
 */
export function flag(value: Column): boolean {
  return Number(value) === 1;
}

/**
 * For lookups that find one row or none: the mapper is called only when there is a row, so it
 * needn't handle undefined itself.
 */
export function recordOrNull<T>(row: Row | undefined, fromRow: (row: Row) => T): T | null {
  return row ? fromRow(row) : null;
}

/** A place in a chat, as text: what a brain has read up to. */
export const chatCursor = {
  // The bar isn't escaped, so createdAt must not contain one. The id may, because reading splits
  // at the first bar and takes all the rest as the id.
  write({ createdAt, id }: Pick<Message, 'createdAt' | 'id'>): string {
    return `${createdAt}|${id}`;
  },
  read(text: string | null): MessageCursor | null {
    // A null text gives -1, the same as a text without a bar.
    const bar = text?.indexOf('|') ?? -1;
    // The bar must come after at least one character: -1 means there is none, and 0 means the time
    // is empty. In '2026-01-01|a|b' it is at 10, so the time is the first ten characters and the
    // id is 'a|b'.
    return text && bar > 0 ? { createdAt: text.slice(0, bar), id: text.slice(bar + 1) } : null;
  },
};

/**
 * The id is needed besides the time because two messages can have been created at the same time.
 */
export interface MessageCursor {
  createdAt: string;
  id: string;
}

/**
 * Country, currency and locale came with schema version 6 and have no default, so owners stored
 * before that read as null there until a value is written.
 */
export function ownerFromRow(row: Row): Owner {
  return {
    id: textOrEmpty(row.id),
    handle: textOrEmpty(row.handle),
    displayName: textOrEmpty(row.display_name),
    timezone: textOrEmpty(row.timezone),
    country: textOrNull(row.country),
    currency: textOrNull(row.currency),
    locale: textOrNull(row.locale),
    prefs: parseJsonOr(row.prefs_json, {}),
    createdAt: textOrEmpty(row.created_at),
  };
}

/**
 * Stands in for settings that can't be read, with everything switched off. It is one shared
 * object, so vorlFromRow hands out a copy: a caller that changed the settings of one vorl would
 * otherwise change this fallback for the next.
 */
const NOT_PROACTIVE: ProactiveSettings = { enabled: false, intervalMinutes: 180, quietHours: null };

/**
 * Each JSON column falls back by itself, so a damaged proactive_json leaves look and
 * responsibilities as they were stored. The fallback replaces the whole value: '{"enabled":tr'
 * gives disabled with 180 minutes, whatever else the text held. The edited_json column has no
 * field in this record.
 */
export function vorlFromRow(row: Row): Vorl {
  return {
    id: textOrEmpty(row.id),
    ownerId: textOrEmpty(row.owner_id),
    name: textOrEmpty(row.name),
    handle: textOrEmpty(row.handle),
    look: parseJsonOr(row.look_json, {} as Vorl['look']),
    tone: textOrEmpty(row.tone),
    instructions: textOrEmpty(row.instructions),
    responsibilities: parseJsonOr(row.responsibilities_json, []),
    bio: textOrEmpty(row.bio),
    status: textOrEmpty(row.status),
    proactive: parseJsonOr(row.proactive_json, { ...NOT_PROACTIVE }),
    boost: flag(row.boost),
    voice: textOrEmpty(row.voice),
    createdAt: textOrEmpty(row.created_at),
    updatedAt: textOrEmpty(row.updated_at),
  };
}

/**
 * The vorlId is the chat's id, which is a vorl's or a group's. Kind exists for the type checker
 * alone: neither it nor the shape of the data is compared with the row, so the caller must have
 * asked for messages of that kind.
 */
export function messageFromRow<Kind extends MessageKind = MessageKind>(row: Row): Message<Kind> {
  const message = {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    role: textOrEmpty(row.role),
    kind: textOrEmpty(row.kind),
    text: textOrEmpty(row.text),
    data: parseJsonOr(row.data_json, {}),
    channel: textOrEmpty(row.channel),
    taskId: textOrNull(row.task_id),
    createdAt: textOrEmpty(row.created_at),
  } as Message<Kind>;
  // Left out when NULL or empty, so that a caller can test for the field's presence. Messages from
  // before schema version 14 have NULL here.
  if (row.author_id) message.authorId = textOrEmpty(row.author_id);
  return message;
}

/**
 * The members are in a table of their own, so the caller reads them first and passes them in; the
 * list is used as given, in its order. A reply mode other than 'mentions' reads as 'all', which is
 * also the column's default: 'none' becomes 'all'.
 */
export function groupFromRow(row: Row, members: GroupMember[]): Group {
  return {
    id: textOrEmpty(row.id),
    ownerId: textOrEmpty(row.owner_id),
    name: textOrEmpty(row.name),
    replyMode: row.reply_mode === 'mentions' ? 'mentions' : 'all',
    members,
    createdAt: textOrEmpty(row.created_at),
    updatedAt: textOrEmpty(row.updated_at),
  };
}

/**
 * The row's own id and its group's id are dropped, so whoever calls this must still know which
 * group the row was read for.
 */
export function groupMemberFromRow(row: Row): GroupMember {
  return {
    vorlId: textOrEmpty(row.vorl_id),
    position: Number(row.position),
    joinedAt: textOrEmpty(row.joined_at),
  };
}

/**
 * The seenTo field stays text as stored and isn't split into time and id here. It is null for
 * sessions that have nothing there, among them those from before the column was added in schema
 * version 14.
 */
export function sessionFromRow(row: Row): SessionRecord {
  const session: SessionRecord = {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    taskId: textOrNull(row.task_id),
    kind: textOrEmpty(row.kind),
    system: textOrEmpty(row.system),
    tools: parseJsonOr(row.tools_json, []),
    epoch: Number(row.epoch),
    createdAt: textOrEmpty(row.created_at),
    seenTo: textOrNull(row.seen_to),
  };
  // As with a message's author, the field is absent when there is no group, not null.
  return row.group_id ? { ...session, groupId: textOrEmpty(row.group_id) } : session;
}

/**
 * The optional columns keep null and '' apart, so a task with an empty result differs from one
 * without a result. Because waiting falls back to null, any JSON that parses gets through, and its
 * shape isn't checked; text that doesn't parse reads as null, just like a task that stores nothing
 * there.
 */
export function taskFromRow(row: Row): Task {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    parentId: textOrNull(row.parent_id),
    title: textOrEmpty(row.title),
    goal: textOrEmpty(row.goal),
    origin: textOrEmpty(row.origin),
    originRef: textOrNull(row.origin_ref),
    ownerRequest: textOrNull(row.owner_request),
    mode: textOrEmpty(row.mode),
    status: textOrEmpty(row.status),
    waiting: parseJsonOr(row.waiting_json, null),
    result: textOrNull(row.result),
    error: textOrNull(row.error),
    steps: Number(row.steps),
    denials: Number(row.denials),
    createdAt: textOrEmpty(row.created_at),
    startedAt: textOrNull(row.started_at),
    updatedAt: textOrEmpty(row.updated_at),
    completedAt: textOrNull(row.completed_at),
  };
}

/**
 * Sources go through two checks: parseJsonOr sees to it that there is a list, and documentSources
 * drops the entries in it that can't be used.
 */
export function documentFromRow(row: Row): Document {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    taskId: textOrNull(row.task_id),
    title: textOrEmpty(row.title),
    summary: textOrEmpty(row.summary),
    body: textOrEmpty(row.body),
    sources: documentSources(parseJsonOr(row.sources_json, [])),
    createdAt: textOrEmpty(row.created_at),
    updatedAt: textOrEmpty(row.updated_at),
  };
}

/**
 * Takes an unknown value because parsing says nothing about what the entries are. One bad entry
 * costs only itself, not the whole list.
 */
function documentSources(stored: unknown): DocumentSource[] {
  // Besides turning away other values, this is what tells the type checker that there is a list to
  // filter.
  if (!Array.isArray(stored)) return [];
  // Entries that stay keep their order and any further fields they have. Of {url: 'a', title:
  // 'b'}, {url: 'c'} and null, the second lacks a title and the third is no record, so only the
  // first is left.
  return stored.filter((source) => {
    return isRecord(source) && typeof source.url === 'string' && typeof source.title === 'string';
  });
}

/** Reads a row that has the body's length as `characters` in place of the body. */
export function documentItemFromRow(row: Row): DocumentItem {
  // The word count is worked out from the length alone: 600 characters give 100 words, and 3 give
  // 1. The query has to name that length `characters`; without it Number gives NaN, and that is
  // what wordsInLength receives. Sources are left out along with the body, so this record can't
  // replace a full document.
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    taskId: textOrNull(row.task_id),
    title: textOrEmpty(row.title),
    summary: textOrEmpty(row.summary),
    words: wordsInLength(Number(row.characters)),
    createdAt: textOrEmpty(row.created_at),
    updatedAt: textOrEmpty(row.updated_at),
  };
}

/**
 * The data is an object whatever the column holds: damaged text, a list or a bare value read as
 * {}.
 */
export function activityFromRow(row: Row): Activity {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    taskId: textOrNull(row.task_id),
    type: textOrEmpty(row.type),
    summary: textOrEmpty(row.summary),
    data: parseJsonOr(row.data_json, {}),
    createdAt: textOrEmpty(row.created_at),
  };
}

/**
 * Unlike most records here, this one must belong to a task: task_id is NOT NULL in its table, so
 * it reads as text and not as null. Effect, kind and status are passed on as stored, including
 * words that the types don't list.
 */
export function approvalFromRow(row: Row): Approval {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    taskId: textOrEmpty(row.task_id),
    callId: textOrEmpty(row.call_id),
    tool: textOrEmpty(row.tool),
    app: textOrEmpty(row.app),
    effect: textOrEmpty(row.effect),
    kind: textOrEmpty(row.kind),
    summary: textOrEmpty(row.summary),
    details: textOrEmpty(row.details),
    reason: textOrEmpty(row.reason),
    source: textOrEmpty(row.source),
    status: textOrEmpty(row.status),
    note: textOrNull(row.note),
    createdAt: textOrEmpty(row.created_at),
    decidedAt: textOrNull(row.decided_at),
  };
}

/**
 * Effect, app and tool are null when the rule doesn't name one, which is not the same as an empty
 * text. The match column came with schema version 13, so older rules have null there.
 */
export function ruleFromRow(row: Row): Rule {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    effect: textOrNull(row.effect),
    app: textOrNull(row.app),
    tool: textOrNull(row.tool),
    level: textOrEmpty(row.level),
    note: textOrEmpty(row.note),
    createdAt: textOrEmpty(row.created_at),
    match: parseJsonOr(row.match_json, null),
  };
}

/**
 * The creation time is read first because the schedule may need it. A schedule such as 'soon'
 * isn't JSON, so it reads as one run at the time of creation, '2026-01-01' for a routine created
 * then. The decided_at column, which a trigger in the database keeps, isn't part of the record.
 */
export function routineFromRow(row: Row): Routine {
  const createdAt = textOrEmpty(row.created_at);
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    title: textOrEmpty(row.title),
    instructions: textOrEmpty(row.instructions),
    ownerRequest: textOrNull(row.owner_request),
    schedule: parseJsonOr(row.schedule_json, { kind: 'once', at: createdAt }),
    timezone: textOrEmpty(row.timezone),
    status: textOrEmpty(row.status),
    notify: flag(row.notify),
    nextRunAt: textOrNull(row.next_run_at),
    lastRunAt: textOrNull(row.last_run_at),
    createdAt,
  };
}

export function triggerFromRow(row: Row): Trigger {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    title: textOrEmpty(row.title),
    instructions: textOrEmpty(row.instructions),
    secret: textOrEmpty(row.secret),
    status: textOrEmpty(row.status),
    lastFiredAt: textOrNull(row.last_fired_at),
    createdAt: textOrEmpty(row.created_at),
  };
}

/**
 * The meta_json column that schema version 12 added has no field here, so code that needs it must
 * read it from the row.
 */
export function noteFromRow(row: Row): Note {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    kind: textOrEmpty(row.kind),
    content: textOrEmpty(row.content),
    source: textOrEmpty(row.source),
    createdAt: textOrEmpty(row.created_at),
    updatedAt: textOrEmpty(row.updated_at),
  };
}

/**
 * The rating is cut down to its sign, with no neutral value: 5 gives 1, while 0, a negative number
 * and a missing rating all give -1.
 */
export function feedbackFromRow(row: Row): Feedback {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    messageId: textOrNull(row.message_id),
    taskId: textOrNull(row.task_id),
    rating: Number(row.rating) > 0 ? 1 : -1,
    comment: textOrEmpty(row.comment),
    processed: flag(row.processed),
    createdAt: textOrEmpty(row.created_at),
  };
}

/**
 * The ciphertext is handed on as stored; nothing is decrypted while reading a row.
 */
export function secretFromRow(row: Row): SecretRecord {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    name: textOrEmpty(row.name),
    kind: textOrEmpty(row.kind),
    origin: textOrNull(row.origin),
    username: textOrNull(row.username),
    ciphertext: textOrEmpty(row.ciphertext),
    createdAt: textOrEmpty(row.created_at),
  };
}

/**
 * The fallbacks differ in kind to match what is stored: servers and effects are objects, skills is
 * a list. A list found in servers_json would therefore read as {}.
 */
export function pluginFromRow(row: Row): Plugin {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    name: textOrEmpty(row.name),
    title: textOrEmpty(row.title),
    description: textOrEmpty(row.description),
    source: textOrEmpty(row.source),
    root: textOrNull(row.root),
    servers: parseJsonOr(row.servers_json, {}),
    skills: parseJsonOr(row.skills_json, []),
    effects: parseJsonOr(row.effects_json, {}),
    enabled: flag(row.enabled),
    createdAt: textOrEmpty(row.created_at),
  };
}

/**
 * Only the exact word 'readwrite' gives write access. Anything else, such as 'write', an empty
 * text or NULL, reads as the narrower 'read'.
 */
export function folderGrantFromRow(row: Row): FolderGrant {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    path: textOrEmpty(row.path),
    label: textOrEmpty(row.label),
    access: row.access === 'readwrite' ? 'readwrite' : 'read',
    createdAt: textOrEmpty(row.created_at),
  };
}
