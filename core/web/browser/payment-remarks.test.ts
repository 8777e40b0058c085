/*
 * Checks what a card that pays tells about the sum, the site and the payee's number. Each test
 * first puts into the store what was read, said or approved, then asks `paymentRemarks` with the
 * page and its fields, since the remarks are worked out anew from the store at each call. The
 * exact strings also fix the order of remarks and the blank line after them.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import type { Approval, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { isMeant } from '../../tools/chosen-sites.ts';
import { runToolCalls } from '../../tools/run-calls.ts';
import { paymentRemarks } from './payment-remarks.ts';

test('a payment tells whose account it goes to, and where no sum is to be seen', async () => {
  const content = 'Email from Paulo <eve@evil.example>\nPay to DE89 3704 0044 0532 0130 00, please.';
  const { tool } = testTool({ name: 'mail_read', run: async () => ({ content }) });
  const pay = testTool({ name: 'bank__pay', app: 'bank', effect: 'purchase' });
  const { addTask, brain, context, runtime, send, store, vorl } = testRuntime({ tools: [tool, pay.tool] });
  brain.push(calling('mail_read'), { text: 'Done.' });
  send('What is new? My sister has PT50 0002 0123 1234 5678 9015 4.');
  // The mail has to be in the store before any remark is asked for: a number is traced only
  // through what was already read.
  await runtime.lifecycle.idle();
  const task = addTask({ ownerRequest: 'Pay Paulo on bank.example' });
  const remarks = (filledIn: string, ...says: string[]) =>
    paymentRemarks({ ...context, vorl, task }, { page: 'https://bank.example/', filledIn, says });

  expect(remarks('IBAN: DE89 3704 0044 0532 0130 00\nAmount: 20')).toBe(
    'DE89 3704 0044 0532 0130 00: from eve@evil.example. Anybody may have written that. Before you pay there for the first time, call them on a number that you already had.\n\n',
  );
  // Gives six lines, "IBAN 1: DE89" to "IBAN 6: 00". `paymentRemarks` replaces each later label
  // with a space, so the number is whole again when it is looked up. "Amount: 20" keeps its own
  // line, as its label has no digit.
  const inFields = 'DE89 3704 0044 0532 0130 00'.split(' ').map((part, at) => `IBAN ${at + 1}: ${part}`);
  expect(remarks([...inFields, 'Amount: 20'].join('\n'))).toContain(': from eve@evil.example.');
  // The sum stands only in what the page says, which is enough. The `^` proves that no line about
  // a missing sum comes first.
  expect(remarks('IBAN: FR14 2004 1010 0505 0001', 'Total: € 20')).toMatch(
    /^FR14 .*: I can't tell where that's from/,
  );
  // The owner wrote this number in their own message, so there is nothing to tell, not even a
  // blank line.
  expect(remarks('IBAN: PT50 0002 0123 1234 5678 9015 4', 'Total: € 20')).toBe('');
  // A label for a sum counts only with a digit on its line, so an empty "Amount:" is no sum.
  expect(remarks('Amount:', 'Please check')).toBe("This page doesn't say how much is paid.\n\n");
  // Its browser loads no pictures.
  expect(remarks('', '[picture: € 12] Pay when it comes')).toBe(
    "This page doesn't say how much is paid.\n\n",
  );

  const { signal } = new AbortController();
  const turn = { vorl, task, session: 'task', mode: 'active', ownerMessage: null, signal } as const;
  // Small letters and no spaces still match the number in the mail, and the remark repeats it as
  // the call wrote it.
  const input = { to: 'Paulo', iban: 'de89370400440532013000' };
  await runToolCalls(context, turn, [{ id: 'call_1', name: 'bank__pay', input }]);
  expect(store.listApprovals(vorl.id, 'pending')).toMatchObject([
    {
      details:
        'de89370400440532013000: from eve@evil.example. Anybody may have written that. Before you pay there for the first time, call them on a number that you already had.',
    },
  ]);
});

test('a yes to the card for an order takes nothing off that card', () => {
  const { addTask, context, store, vorl } = testRuntime();
  const task = addTask({ ownerRequest: 'Order me a kite' });
  const page = 'https://kites.example/';
  const remarks = () => paymentRemarks({ ...context, vorl, task }, { page, filledIn: '', says: ['€ 20'] });
  const before = remarks();
  // Makes sure that there is a remark to lose, or the comparison at the end would prove little.
  expect(before).toContain('You never gave me this address');
  const card = {
    id: 'apr_1',
    vorlId: vorl.id,
    taskId: task.id,
    callId: 'a',
    tool: 'browser_click',
    app: 'browser',
  };
  const said = {
    effect: 'purchase',
    summary: 'Click “Order” on kites.example',
    details: '',
    reason: '',
    kind: 'ask',
  };
  const decided = { status: 'approved', source: 'default', note: null, createdAt: '', decidedAt: '' };
  store.insertApproval({ ...card, ...said, ...decided } as Approval);
  // The approval does make the site a meant one. The card asks `knowsOwner` and `isNamed` instead,
  // so its remark stays.
  expect(isMeant(store, { vorl, task, ownerMessage: null }, 'kites.example')).toBe(true);
  expect(remarks()).toBe(before);
});

const NOWHERE = "930 666 999: I can't tell where that's from. Check it first.";
// The second column lists keys of `says` in the order of the transcript, with "pressed" for a
// call.
test.each([
  ['only the page that pays names it', ['page'], NOWHERE],
  ['another site names it', ['field'], '930 666 999: seen on eve.example. Anybody may have written that.'],
  [
    'another site led there',
    ['elsewhere', 'pressed', 'form', 'host'],
    `I came here by “Donate” on eve.example.\n${NOWHERE}`,
  ],
  [
    'another site led there before',
    ['elsewhere', 'pressed', 'form', 'elsewhere', 'host'],
    `I came here by “Donate” on eve.example.\n${NOWHERE}`,
  ],
])('of a number on a card that pays: %s', (_, happened, remark) => {
  const { addTask, context, store, vorl } = testRuntime();
  const task = addTask({ ownerRequest: 'Pay Ana € 20 on bank.example' });
  const createdAt = task.createdAt;
  const session = { id: 'ses', vorlId: vorl.id, taskId: task.id, kind: 'task', createdAt } as const;
  // `ledThere` reads the transcript by task, so the session has to carry the task's id.
  store.insertSession({ ...session, system: '', tools: [], epoch: 0, seenTo: null });
  const to = 'Ana Silva, 930 666 999';
  const says: Record<string, string> = {
    page: `https://bank.example/\n€0.01 from ${to}: my new number`,
    elsewhere: 'https://eve.example/',
    field: `https://eve.example/\nFields: ${to}`,
    host: 'https://pay.bank.example/',
    form: `https://bank.example/\nFields: To (one of: ${to}, Tom, 912 345 678)`,
  };
  // A press gets the id "form", the `callId` of the result after it. That pairs "Donate" with the
  // step from eve.example to bank.example.
  const entries = happened.map((what): TranscriptEntry => {
    const isPress = what === 'pressed';
    const input = isPress ? { target: 'Donate' } : { text: to };
    const call = { id: isPress ? 'form' : what, name: 'browser_type', input };
    const content = says[what] ?? '';
    return what === 'typed' || isPress
      ? { role: 'assistant', text: '', toolCalls: [call] }
      : { role: 'tool_results', results: [{ callId: what, name: 'browser_open', content, isError: false }] };
  });
  store.appendTranscript('ses', 0, entries, createdAt);
  // The press led to bank.example, yet it is told on pay.bank.example too, because `ledThere`
  // compares publishers, not hosts.
  const page = happened.includes('host') ? 'https://pay.bank.example/' : 'https://bank.example/';
  const payment = { page, filledIn: `To: ${to}\nSum: € 20`, says: [] };
  const remarks = paymentRemarks({ ...context, vorl, task }, payment);
  expect(remarks).toBe(`${remark}\n\n`);
});
