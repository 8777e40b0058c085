/*
 * Runs reactions and feedback through a test runtime and reads the outcome back from its store:
 * the message's data, the feedback rows and the activity list. The first tests call `react` or
 * `giveFeedback` directly; the last one has a scripted brain call the `react` tool, so that the
 * way from a tool call to the stored emoji is covered too.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';

test.each<[emoji: string, role: 'vorl' | 'owner', rating: 1 | -1 | null]>([
  ['👍', 'vorl', 1],
  ['❤️', 'vorl', 1],
  ['👎', 'vorl', -1],
  ['😂', 'vorl', null],
  ['👍', 'owner', null],
])('%s on a message of the %s counts %s', (emoji, role, rating) => {
  const { runtime, context, store, vorl } = testRuntime();
  const { id } = context.writing.postMessage({ vorlId: vorl.id, role, text: 'Done!' });
  const reacted = runtime.reactions.react(id, 'owner', emoji);
  expect(reacted).toEqual(store.getMessage(id));
  // A null `rating` spreads to nothing, so 😂 must leave `{ reactions: { owner: '😂' } }` without
  // any `feedback` key.
  expect(reacted.data).toEqual({ reactions: { owner: emoji }, ...(rating && { feedback: rating }) });
  expect(store.listFeedback(vorl.id).map((feedback) => feedback.rating)).toEqual(rating ? [rating] : []);
});

test('reactions of several come and go one by one', () => {
  const { runtime, context, vorl } = testRuntime();
  const { id } = context.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: 'Thanks!' });
  runtime.reactions.react(id, 'vorl', '❤️');
  runtime.reactions.react(id, 'owner', '😂');
  expect(runtime.reactions.react(id, 'owner', null).data.reactions).toEqual({ vorl: '❤️' });
  expect(() => runtime.reactions.react(id, 'owner', '💣')).toThrow('Unknown reaction.');
});

test('feedback goes to the vorl that wrote, also in a group', () => {
  const { runtime, context, store, vorl } = testRuntime();
  const { id } = context.writing.postMessage({ vorlId: 'grp_1', authorId: vorl.id, text: 'Done!' });
  runtime.reactions.react(id, 'owner', '👎');
  // The message's `vorlId` is the group here, so the feedback can only find its vorl through
  // `authorId`.
  expect(store.listFeedback(vorl.id)).toMatchObject([{ rating: -1, messageId: id, processed: false }]);
  runtime.reactions.giveFeedback(vorl.id, { rating: 0, comment: ' Too long ' });
  // A rating of 0 isn't above zero and so counts as a thumbs down; the comment has lost its outer
  // spaces.
  expect(store.listActivity({ vorlId: vorl.id }).at(-1)?.summary).toBe('Feedback 👎: Too long');
});

test('a vorl reacts to what its owner wrote last', async () => {
  const kelvo = testRuntime();
  kelvo.brain.push({ text: 'Gladly!', toolCalls: [{ name: 'react', input: { emoji: '❤️' } }] });
  const { id } = kelvo.send('Thank you!');
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.store.getMessage(id)?.data.reactions).toEqual({ vorl: '❤️' });
  expect(kelvo.store.listFeedback(kelvo.vorl.id)).toEqual([]);
});
