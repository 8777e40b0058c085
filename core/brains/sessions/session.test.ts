/*
 * Tests Session on its own: what it stores, how it splits a chat into a cut and a kept part, and
 * how it replaces finished work by a summary. Every test gets a fresh runtime and an empty
 * conversation session. Some look at the session in hand, others load it again from the store to
 * see what was really saved.
 */
import { beforeEach, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { memoryBrief } from '../memory/memory-brief.ts';
import { failedResultsOf, Session } from './session.ts';

const frame = { system: 'You are Pip.', tools: [] };
const route = { vorlId: 'vorl_1', taskId: null };
const call = { id: 'call_1', name: 'search_web', input: { query: 'trains' } };

const them = (text: string): TranscriptEntry => ({ role: 'user', text });
const note = (text: string): TranscriptEntry => ({ role: 'note', text });
const you = (text: string, toolCalls = [] as (typeof call)[]): TranscriptEntry => ({
  role: 'assistant',
  text,
  toolCalls,
});

let runtime: TestRuntime;
let session: Session;

beforeEach(() => {
  runtime = testRuntime();
  session = Session.create(runtime.context, {
    ...frame,
    vorlId: 'vorl_1',
    taskId: null,
    kind: 'conversation',
  });
});

/**
 * Builds a second Session from the stored record, so that a change which was made in memory alone
 * would show.
 */
function reloaded(): Session {
  const record = runtime.store.getConversationSession('vorl_1');
  if (!record) throw new Error('The session is gone.');
  return Session.load(runtime.context, record);
}

test('a new epoch begins with what it is given, and the old one stays stored', () => {
  session.append(them('hi'), you('hello'));
  session.restartChat({ system: 'You are Pop.', tools: [] }, 'Before: hi', [them('new')]);
  session.append(you('yes'));

  expect(reloaded().record).toMatchObject({ system: 'You are Pop.', epoch: 1 });
  expect(reloaded().transcript).toEqual([them('Before: hi'), them('new'), you('yes')]);
  // Transcripts are stored by epoch: the restart moved on to epoch 1, and epoch 0 can still be
  // read.
  expect(runtime.store.getTranscript(session.record.id, 0)).toEqual([them('hi'), you('hello')]);
});

test('tool calls wait for their results', () => {
  // An empty session counts as being at a boundary too.
  expect(session.atBoundary()).toBe(true);
  session.append(them('trains?'), you('', [call]));
  expect(session.atBoundary()).toBe(false);
  session.append(failedResultsOf([call], ({ name }) => `${name} did not run.`));
  expect(session.atBoundary()).toBe(true);
  expect(session.last).toEqual({
    role: 'tool_results',
    results: [{ callId: 'call_1', name: 'search_web', content: 'search_web did not run.', isError: true }],
  });
});

// With 1000 to keep, two answers of 400 fit together with "two". A third makes 1200, and the split
// still reaches back to the owner's words. With five, 2000, these are too far off and nothing is
// kept. Neighbouring answers come back joined into one entry.
test('the newest part starts with their words, and reaches further back to find them', () => {
  const text = 'x'.repeat(400);
  const answer = you(text);
  session.append(them('one'), answer, them('two'), answer, answer);
  expect(session.split(1000).kept).toEqual([them('two'), you(`${text}\n\n${text}`)]);
  session.append(answer);
  expect(session.split(1000).kept[0]).toEqual(them('two'));
  session.append(answer, answer);
  expect(session.split(1000).kept).toEqual([]);
});

test('what is kept stays word for word, and is shortened only as far as it takes to keep anything', () => {
  const letter = you(`Dear Ana, ${'x'.repeat(800)} Yours, Sam`);
  const page = (size: number) => failedResultsOf([call], 'p'.repeat(size));
  // Restarts the chat for each case, so that turns don't pile up. The 3000 characters in front are
  // the brief, which goes to the cut part.
  const keptOf = (...turn: TranscriptEntry[]) => {
    session.restartChat(frame, 'o'.repeat(3000), turn);
    return session.split(1000).kept;
  };
  const written = [them('Write to Ana'), you('', [call]), page(600), letter];
  // Page and letter have over 1400 characters together, yet the turn stays whole although 1000 was
  // asked for.
  expect(keptOf(...written)).toEqual(written);
  // with() returns a copy, in which the page alone grows to 9000. The letter after it must still
  // come through unshortened.
  expect(keptOf(...written.with(2, page(9000))).at(-1)).toEqual(letter);
  expect(keptOf(them('x'.repeat(9000)), you('Long!')).slice(-2)).toMatchObject([
    { text: expect.stringContaining('characters omitted') },
    { text: 'Long!' },
  ]);
});

test('splitting a chat always cuts its memory brief and drops runtime notes', () => {
  const brief = memoryBrief('This goes on.', { longTerm: '', recent: 'A trip.' });
  // It may be a letter that its owner pasted.
  session.append(them(brief));
  // The same text counts as memory when restartChat puts it first, but not when it arrives as a
  // message.
  expect(session.memory()).toBeNull();
  session.restartChat(frame, brief, [them('one'), note('x'.repeat(500)), you('two')]);
  // The note is in neither part, and its 500 characters don't use up the 100 that may be kept.
  expect(session.split(100)).toEqual({ cut: [them(brief)], kept: [them('one'), you('two')] });
  expect(session.memory()?.recent).toBe('A trip.');
});

test('compacting replaces the work so far by a summary', async () => {
  session.append(them('find trains'), you('Looking.', [call]), failedResultsOf([call], 'No network'));
  runtime.brain.push({ text: ' Looked for trains; the network was down. ' });
  await session.compact(frame, 'Continue.', route);

  // Unlike the memory keeper's lines, these name the speaker VORL and include what a call was
  // given and what came back.
  expect(runtime.brain.requests[0]?.transcript).toEqual([
    them(
      'THEM: find trains\n\nVORL: Looking.\n[called: search_web {"query":"trains"}]\n\n' +
        'RESULT search_web (error): No network',
    ),
  ]);
  expect(session.memory()?.recent).toBe('Looked for trains; the network was down.');
  // What remains is the brief that holds the summary, with its outer spaces trimmed.
  expect(session.transcript).toHaveLength(1);
});

test('without a summary the cut text itself goes on', async () => {
  session.append(them('x'.repeat(9000)));
  runtime.brain.push({ text: '' });
  await session.compact(frame, 'Continue.', route);
  // The summary came back empty, so the work's own text becomes the memory, with its middle left
  // out.
  expect(session.memory()?.recent).toMatch(/^THEM: x+\n… \[\d+ characters omitted\] …\nx+$/);
});

test('an abort during the summary leaves the session as it was', async () => {
  session.append(them('hi'));
  // The signal is aborted before compact() starts, and the stored transcript must come through
  // unchanged.
  await expect(session.compact(frame, 'Continue.', route, AbortSignal.abort())).rejects.toThrow();
  expect(reloaded().transcript).toEqual([them('hi')]);
});
