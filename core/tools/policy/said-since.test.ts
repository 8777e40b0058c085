/*
 * Posts messages in two chats of one owner and checks which of them saidSinceYes returns for an
 * address or a chat's name.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { hasMet } from './known-people.fixture.ts';
import { saidSinceYes } from './said-since.ts';

test('the reviewer reads what the owner wrote of somebody since they last had something sent there, in any chat', () => {
  const { runtime, store, vorl, clock } = testRuntime();
  hasMet(store, vorl, { ana: 'sousa@x.test', mum: 'Helena' });
  const other = runtime.vorls.create(vorl.ownerId, { vorlName: 'Max' });
  const post = (text: string, fields = {}) => {
    clock.advance(1000);
    return runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text, ...fields });
  };
  const read = (call: object) => saidSinceYes(store, { vorl, task: null, ownerMessage: null }, Object(call));
  post('Ana moved to Porto');
  // Marks something as sent to Ana, so this message and the earlier one about Porto drop out.
  post('Tell Ana hi', { data: { sentFor: ['Ana'] } });
  post('What did Ana write?', { vorlId: other.id });
  // Names nobody, and is found only because the two messages after a hit in the same chat are read
  // too.
  post('Stop writing to her', { vorlId: other.id });
  post('Buy milk');
  post('My mother is ill');
  expect(read({ recipients: ['sousa@x.test'] })).toEqual(['What did Ana write?', 'Stop writing to her']);
  // Helena is known as "mum", and the family nicknames lead from there to "mother".
  expect(read({ chat: 'Helena' })).toEqual(['My mother is ill']);
  expect(read({ recipients: ['tom@x.test'] })).toEqual([]);
});
