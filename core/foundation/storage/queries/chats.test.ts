/*
 * Checks what a store answers about chats, groups, sessions and transcripts once rows have been
 * written through it. Each test begins with a new in-memory database that holds one owner and two
 * vorls. Messages get their id as their text and a time counted in minutes, so expectations can
 * compare short lists of ids. A group's chat goes through the same calls as a vorl's, with the
 * group's id in `vorlId`.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { aMessage, anOwner, aTask, aVorl } from '../../../../tests/fixtures/records.ts';
import type { Group, Message, SessionRecord } from '../../vocabulary/records.ts';
import { openStore, type Store } from '../store.ts';

const owner = anOwner();
const [pip, zuz] = [
  aVorl({ ownerId: owner.id, id: 'vorl_pip' }),
  aVorl({ ownerId: owner.id, id: 'vorl_zuz' }),
];
/**
 * Zuz comes first by position, though pip is stored first and has the smaller id, so members
 * sorted by either would not equal this.
 */
const group: Group = {
  id: 'grp_1',
  ownerId: owner.id,
  name: 'Garden',
  replyMode: 'mentions',
  members: [
    { vorlId: zuz.id, position: 0, joinedAt: at(1) },
    { vorlId: pip.id, position: 1, joinedAt: at(1) },
  ],
  createdAt: at(1),
  updatedAt: at(1),
};

let store: Store;
beforeEach(() => {
  store = openStore(':memory:');
  store.insertOwner(owner);
  store.insertVorl(pip);
  store.insertVorl(zuz);
});

/**
 * `at(3)` is 2026-01-01T09:03:00.000Z. Such texts all have the same length, so comparing them as
 * text compares the times. `group` calls this further up, which works because a function
 * declaration is hoisted.
 */
function at(minute: number): string {
  return new Date(Date.UTC(2026, 0, 1, 9, minute)).toISOString();
}

/**
 * `fields` is spread last, so it can replace the chat and the text too.
 */
function say(id: string, fields: Partial<Message> = {}): void {
  store.insertMessage(aMessage({ id, vorlId: pip.id, text: id, ...fields }));
}

function aSession(fields: Partial<SessionRecord>): SessionRecord {
  return {
    id: 'ses',
    vorlId: pip.id,
    taskId: null,
    kind: 'conversation',
    system: 'Be kind.',
    tools: [],
    epoch: 0,
    seenTo: null,
    createdAt: at(1),
    ...fields,
  };
}

const ids = (records: { id: string }[]) => records.map(({ id }) => id);

describe('a chat', () => {
  test('is read from its end, page by page', () => {
    // `c` is written before `b` in the same minute; that `b` is still read first shows that the id
    // decides between equal times.
    for (const [id, minute] of [
      ['a', 1],
      ['c', 2],
      ['b', 2],
      ['d', 3],
    ] as const)
      say(id, { createdAt: at(minute) });
    say('elsewhere', { vorlId: zuz.id });

    expect(ids(store.listMessages(pip.id))).toEqual(['a', 'b', 'c', 'd']);
    // The limit counts from the end of the chat, yet the page itself runs oldest first.
    expect(ids(store.listMessages(pip.id, { limit: 2 }))).toEqual(['c', 'd']);
    // `before` leaves out its own minute: without `d`, the last two of `a`, `b` and `c` remain.
    expect(ids(store.listMessages(pip.id, { before: at(3), limit: 2 }))).toEqual(['b', 'c']);
  });

  test('is read on from a place in it', () => {
    for (const [id, minute] of [
      ['a', 1],
      ['b', 2],
      ['c', 2],
      ['d', 3],
    ] as const)
      say(id, { createdAt: at(minute) });
    // A place needs the id as well as the time: `c` shares the minute of `b`, and by time alone it
    // would be skipped or `b` read twice.
    const place = { createdAt: at(2), id: 'b' };

    expect(ids(store.listMessagesAfter(pip.id, null))).toEqual(['a', 'b', 'c', 'd']);
    expect(ids(store.listMessagesAfter(pip.id, place))).toEqual(['c', 'd']);
    expect(ids(store.listMessagesAfter(pip.id, place, { limit: 1 }))).toEqual(['c']);
    // `notBefore` includes its own minute, so `d` stays while `c`, a minute earlier, drops out.
    expect(ids(store.listMessagesAfter(pip.id, place, { notBefore: at(3) }))).toEqual(['d']);
    // An earlier `notBefore` doesn't reach back past the place: `a` and `b` stay out.
    expect(ids(store.listMessagesAfter(pip.id, place, { notBefore: at(1) }))).toEqual(['c', 'd']);
  });

  test('gives the messages of one kind, channel or project', () => {
    say('card', { kind: 'task', taskId: 'task_1' });
    say('spoken', { channel: 'call:1' });
    say('typed');

    expect(ids(store.findMessages(pip.id, { kind: 'task' }))).toEqual(['card']);
    // Every condition must hold: the card has this task but is of another kind.
    expect(ids(store.findMessages(pip.id, { taskId: 'task_1', kind: 'text' }))).toEqual([]);
    expect(ids(store.findMessages(pip.id, { channel: 'call:1', taskId: '' }))).toEqual(['spoken']);
    expect(ids(store.findMessages(pip.id, {}))).toEqual(['card', 'spoken', 'typed']);
  });

  test('tells what the owner typed, and what they haven’t seen', () => {
    say('typed', { createdAt: at(1) });
    say('spoken', { createdAt: at(2), channel: 'call:1' });
    say('voice note', { createdAt: at(3), data: { voiceNote: {} } });
    say('answer', { createdAt: at(4), role: 'vorl' });
    say('picture', { createdAt: at(5), role: 'vorl', text: '', data: { attachments: [{ id: 'att' }] } });
    // With neither text nor attachment it counts as nothing, unlike the picture above.
    say('nothing', { createdAt: at(6), role: 'vorl', text: '', data: { attachments: [] } });

    expect(store.recentOwnerTexts(pip.id, 5)).toEqual(['typed']);
    expect(store.recentVorlTexts(pip.id, 5)).toEqual(['answer']);
    // Typed, spoken and voice note all count here, though only the first is among the recent
    // texts.
    expect(store.countOwnerMessages(pip.id)).toBe(3);
    expect(store.countVorlMessagesSince(pip.id, null)).toBe(2);
    // The given moment itself counts as seen: the answer of minute 4 drops out and the picture is
    // left.
    expect(store.countVorlMessagesSince(pip.id, at(4))).toBe(1);
  });

  test('knows when the owner last wrote, in it or anywhere', () => {
    expect(store.lastOwnerMessageAt()).toBeNull();
    store.insertGroup(group);
    say('here', { createdAt: at(1) });
    // The latest owner message is in the group, so it counts for the question without a chat but
    // not for pip's. The vorl's answer, later still, counts for neither.
    say('there', { createdAt: at(3), vorlId: group.id });
    say('answer', { createdAt: at(4), role: 'vorl' });

    expect(store.lastOwnerMessageAt(pip.id)).toBe(at(1));
    expect(store.lastOwnerMessageAt()).toBe(at(3));
  });
});

describe('a group', () => {
  beforeEach(() => store.insertGroup(group));

  test('keeps its members in order, each once', () => {
    // Pip is a member already, so this must change neither its position nor the time it joined.
    store.addGroupMember(group.id, { vorlId: pip.id, position: 7, joinedAt: at(5) });
    expect(store.getGroup(group.id)).toEqual(group);
    expect(store.listGroups(owner.id)).toEqual([group]);
    expect(store.listGroups('own_other')).toEqual([]);
  });

  test('knows who spoke last and what the owner hasn’t seen', () => {
    say('1', { vorlId: group.id, role: 'vorl', authorId: pip.id, createdAt: at(1) });
    say('2', { vorlId: group.id, role: 'vorl', authorId: zuz.id, createdAt: at(2) });
    // It names no author, so it is passed over: zuz remains the last speaker, and two of the three
    // messages count.
    say('3', { vorlId: group.id, role: 'vorl', createdAt: at(3) });

    expect(store.lastGroupSpeaker(group.id)).toBe(zuz.id);
    expect(store.countGroupMessagesSince(group.id, null)).toBe(2);
    expect(store.countGroupMessagesSince(group.id, at(1))).toBe(1);
  });

  test('loses a deleted vorl and what it said, and goes with its last member', () => {
    store.insertSession(aSession({ id: 'ses_pip', kind: 'group', groupId: group.id, seenTo: null }));
    store.appendTranscript('ses_pip', 0, [{ role: 'note', text: 'Hello' }], at(1));
    say('by pip', { vorlId: group.id, role: 'vorl', authorId: pip.id });
    say('by the owner', { vorlId: group.id });
    // Leaves a mark for the group, so that its absence at the end proves something.
    store.markRead(group.id);

    store.deleteVorlCascade(pip.id);
    expect(store.getGroup(group.id)?.members).toEqual([group.members[0]]);
    expect(ids(store.listMessages(group.id))).toEqual(['by the owner']);
    expect(store.getGroupSession(group.id, pip.id)).toBeNull();
    expect(store.getTranscript('ses_pip', 0)).toEqual([]);

    // Zuz is the last member, so the group goes, and with it the owner's message and the mark.
    store.deleteVorlCascade(zuz.id);
    expect(store.getGroup(group.id)).toBeNull();
    expect(store.listMessages(group.id)).toEqual([]);
    expect(store.readTo(group.id)).toBeNull();
  });
});

test('deleting a vorl takes all that is its own and this device’s marks of it', () => {
  // The tables come from the schema itself, so a new one with a `vorl_id` is tested without a
  // change here, and fails below if the cascade misses it. Shadow tables are left out: they belong
  // to a virtual table.
  const tables = store.db
    .all<{ name: string }>("SELECT name FROM pragma_table_list WHERE schema = 'main' AND type <> 'shadow'")
    .map(({ name }) => name)
    .filter((name) => store.db.get(`SELECT 1 FROM pragma_table_info('${name}') WHERE name = 'vorl_id'`));
  for (const table of tables) addRowOf(pip.id, table);
  // Zuz's rows show that the cascade takes no more than it should.
  for (const table of tables) addRowOf(zuz.id, table);
  store.insertTask(aTask({ id: 'task_1', vorlId: pip.id }));
  say('call', { kind: 'call', data: { callId: 'call_1' } });
  // The first two name pip's task and call and must go; no task or call of pip's has the third id,
  // so that mark stays.
  for (const key of ['here:task_1', 'here:call_1', 'here:task_2']) store.setKv(key, '1');

  store.deleteVorlCascade(pip.id);

  const left = (id: string) =>
    tables.filter((table) => store.db.get(`SELECT 1 FROM ${table} WHERE vorl_id = ?`, id));
  // Rows in `usage` outlive the vorl they name.
  expect(left(pip.id)).toEqual(['usage']);
  expect(left(zuz.id)).toEqual(tables);
  expect(ids(store.listVorls(owner.id))).toEqual([zuz.id]);
  expect(store.db.all('SELECT key FROM kv')).toEqual([{ key: 'here:task_2' }]);
});

/** Fills whatever the table insists on. */
function addRowOf(vorlId: string, table: string): void {
  // `pk` is 0 for a column outside the primary key. `notnull` is quoted because it is also an SQL
  // operator.
  const needed = store.db.all<{ name: string; type: string }>(
    `SELECT name, type FROM pragma_table_info('${table}') WHERE name = 'vorl_id' OR pk OR ("notnull" AND dflt_value IS NULL)`,
  );
  const values = needed.map(({ name, type }) => {
    if (name === 'vorl_id') return vorlId;
    return type === 'INTEGER' ? 1 : `a ${name} of ${vorlId}`;
  });
  // Table and column names can't be bound, so they are written into the text; the values are
  // bound.
  store.db.run(
    `INSERT INTO ${table} (${needed.map(({ name }) => name).join()}) VALUES (${values.map(() => '?').join()})`,
    ...values,
  );
}

test('a transcript goes on where it ended, and a new epoch begins anew', () => {
  const [first, second, third] = ['one', 'two', 'three'].map((text) => ({ role: 'note' as const, text }));
  // Only for the type checker, to which an element taken from an array may be undefined.
  if (!first || !second || !third) throw new Error();
  store.appendTranscript('ses', 0, [first, second], at(1));
  // This must be numbered on from the two before it; the same entry in epoch 1 stands on its own.
  store.appendTranscript('ses', 0, [third], at(2));
  store.appendTranscript('ses', 1, [third], at(3));

  expect(store.getTranscript('ses', 0)).toEqual([first, second, third]);
  expect(store.getTranscript('ses', 1)).toEqual([third]);
});

test('a session is found by what it is for, the newest first', () => {
  const older = aSession({ id: 'ses_older', createdAt: at(1) });
  const newer = aSession({ id: 'ses_newer', createdAt: at(2) });
  const project = aSession({ id: 'ses_project', kind: 'task', taskId: 'task_1', createdAt: at(3) });
  // The newer one goes in first, so `createdAt` has to decide. The project's session is the newest
  // of all, but its kind keeps it out of the conversation's answer.
  for (const session of [newer, older, project]) store.insertSession(session);

  expect(store.getConversationSession(pip.id)).toEqual(newer);
  expect(store.getSessionForTask('task_1')).toEqual(project);

  const compacted = {
    ...newer,
    system: 'Be brief.',
    tools: [{ name: 't', description: '', inputSchema: {} }],
    epoch: 1,
  };
  store.updateSessionFrame(compacted);
  expect(store.getConversationSession(pip.id)).toEqual(compacted);
});
