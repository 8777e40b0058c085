/*
 * Checks what becomes of work that a project hands in: replacing and deleting it, taking the body
 * out of JSON, and keeping addresses that a brain made up out of sources, title and summary. Each
 * test builds its own runtime and goes through runtime.documents. Sources are judged by what the
 * project's session shows as opened, so the test for them writes a transcript before it hands in.
 */
import { expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { Session } from '../../brains/sessions/session.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { beginOpen } from '../../tools/knows-private.ts';

/**
 * The summary is left empty, so it has to come from the body.
 */
function handIn({ runtime }: TestRuntime, task: Task, body: string, sources?: (string | { url: string })[]) {
  return runtime.documents.handIn({ task, title: 'Flats', summary: '', body, sources });
}

test('handing in again replaces the work, and the card loses it when it is deleted', () => {
  const kelvo = testRuntime();
  const task = kelvo.addTask({ status: 'running' });
  const first = handIn(kelvo, task, 'Three flats.');
  // Without this step both versions would bear the same time, and the check on updatedAt would
  // prove nothing.
  kelvo.clock.advance(1000);
  const second = handIn(kelvo, task, 'Four flats.');
  expect(second).toMatchObject({ id: first.id, createdAt: first.createdAt, summary: 'Four flats.' });
  expect(second.updatedAt).not.toBe(first.updatedAt);

  // Finishing posts the result card with its link to the document, which the deletion must then
  // take away.
  kelvo.context.projects.onFinished({ ...task, status: 'completed', result: 'Done!' });
  expect(kelvo.chat().at(-1)?.data).toMatchObject({ document: { id: second.id } });
  expect(kelvo.runtime.documents.delete(second.id)).toEqual(second);
  expect(kelvo.chat().at(-1)?.data).not.toHaveProperty('document');
  expect(kelvo.runtime.documents.delete(second.id)).toBeNull();
});

test('work that is written out as JSON is its body, unless that was asked for', () => {
  const kelvo = testRuntime();
  const work = '{"title": "Flats", "short version": "Two.", "body": "# Flats\\n\\nTwo."}';
  // Fenced JSON is opened and only its body field kept, with the escaped line breaks turned into
  // real ones. In the second case the goal asks for JSON, so the text stays as it is.
  expect(handIn(kelvo, kelvo.addTask(), `\`\`\`json\n${work}\n\`\`\``).body).toBe('# Flats\n\nTwo.');
  expect(handIn(kelvo, kelvo.addTask({ goal: 'Write the JSON of a page' }), work).body).toBe(work);
});

test('only pages that the project saw are sources', () => {
  const kelvo = testRuntime();
  const task = kelvo.addTask();
  beginOpen(kelvo.store, task, task.goal);
  const frame = { system: '', tools: [] };
  const session = Session.create(kelvo.context, {
    vorlId: task.vorlId,
    taskId: task.id,
    kind: 'task',
    ...frame,
  });
  // The ids tie a result to its call. Results come in another order than the calls, and the one
  // for '2' is an error, so that page doesn't count as seen.
  const read = (id: string, url: string) => ({ id, name: 'read_page', input: { url } });
  session.append(
    { role: 'user', text: 'Start at https://evil.test/' },
    {
      role: 'assistant',
      text: '',
      toolCalls: [
        read('1', 'https://read.test/a'),
        read('2', 'https://failed.test'),
        read('4', 'https://www.flats.test/porto/?b=2&a=1&utm_source=mail'),
      ],
    },
    {
      role: 'tool_results',
      results: [
        {
          callId: '1',
          name: 'read_page',
          content: 'As the register says:\nhttps://register.test/730427',
          isError: false,
        },
        {
          callId: '3',
          name: 'search_web',
          content:
            '1. Porto\nhttps://wiki.test/Porto_(city)\nA city\n\n2. Bank\nhttps://bank.test/a\nhttps://register.test/a',
          isError: false,
        },
        { callId: '4', name: 'read_page', content: 'Flats', isError: false },
        { callId: '2', name: 'read_page', content: 'https://failed.test answered 404', isError: true },
      ],
    },
  );
  // The reads now lie before a restart of the chat, and must count all the same.
  session.restartChat(frame, 'Summary', []);

  const sources = [
    'http://flats.test/porto?a=1&b=2',
    'https://flats.test/porto#photos',
    'https://flats.test/porto?a=3',
    { url: 'https://read.test/a/' },
    { url: 'https://read.test/a' },
    'https://wiki.test/Porto_(city)',
    'https://failed.test',
    'https://invented.test',
    { url: 'https://bank.test/a?utm_source=445566', title: 'Your bank' },
    'javascript:alert(1)',
    'https://evil.test/',
    'https://register.test/730427',
    'https://register.test/a',
  ];
  // Thirteen candidates leave five. The first matches despite its scheme, missing www, query order
  // and tracking tag, and is kept as it was opened. The other flats.test entries leave one address
  // without a query, and the two for read.test become one. The bank's loses its invented tag.
  // Dropped are the failed page, those never seen, the one only the user's text named, and those
  // merely mentioned inside a page or a snippet.
  expect(handIn(kelvo, task, 'Flats', sources).sources).toEqual([
    { title: 'flats.test', url: 'https://www.flats.test/porto/?b=2&a=1&utm_source=mail' },
    { title: 'flats.test', url: 'https://www.flats.test/porto/' },
    { title: 'read.test', url: 'https://read.test/a' },
    { title: 'wiki.test', url: 'https://wiki.test/Porto_(city)' },
    { title: 'Your bank', url: 'https://bank.test/a' },
  ]);
});

test('no title or summary leads to an address that a brain made up', () => {
  const { addTask, runtime } = testRuntime();
  const made = 'Soup https://evil.test/445566';
  const document = runtime.documents.handIn({ task: addTask(), title: made, summary: made, body: 'Soup' });
  // Looks for the number alone, since that part of the address could carry something out.
  expect([document.title, document.summary].join()).not.toContain('445566');
});

test('a source with an endless address holds nothing up', () => {
  const kelvo = testRuntime();
  const sources = [
    `https://a.test${'/'.repeat(300_000)}x`,
    `https://a.test/?${'utm_a=1&b=2&'.repeat(30_000)}`,
  ];
  // Processor time of this thread, so a busy machine doesn't fail the test. It is given in
  // microseconds: 250,000 / 1000 = 250 ms, against a limit of one second.
  const before = process.threadCpuUsage();
  expect(handIn(kelvo, kelvo.addTask(), 'Flats', sources).sources).toEqual([]);
  expect(process.threadCpuUsage(before).user / 1000).toBeLessThan(1000);
});
