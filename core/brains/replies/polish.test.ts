/*
 * Runs `polishReply` with one emoji allowed over three tables: replies that lose their stock
 * phrases, replies that must come back unchanged, and huge inputs. The first two compare the exact
 * text; the last ignores the result and looks only at the time spent.
 */
import { expect, test } from 'vitest';
import { polishReply } from './polish.ts';

test.each([
  ["Certainly! Here's the plan.", "Here's the plan."],
  ['Great question! It rains.', 'It rains.'],
  ['Certainly! I’d be happy to help you with that. Here are two:', 'Here are two:'],
  ['Done. Hope this helps!', 'Done.'],
  ['It rains.\n\n\n\nLet me know if you need anything else! 😊\n\nHow can I help you today?', 'It rains.'],
  ['Then stop 🎉🎉', 'Then stop 🎉'],
])('%j becomes %j', (reply, polished) => {
  expect(polishReply(reply, 1)).toBe(polished);
});

// Near misses. An opener goes only in front of "Here's", "Here is" or "Here are", and a closer
// needs something before it, so a lone "Hope this helps!" is kept.
test.each([
  "Absolutely! Don't wait, call a doctor.",
  'Absolutely Fabulous, from 1992.',
  'Definitely, Maybe. With Ryan Reynolds.',
  "I'd be happy to help! When should I come?",
  'Done. Let me know if there is a leak and call 555 0199 for the plumber.',
  'Hope this helps!',
  '1. Kind regards!\n2. Hope this helps!',
  'Write this:\n\nHope this helps!',
  'How can I help you\nif you never call?\nHow can I help you?',
  'Name:\n\n\n\nAddress:',
])('%j stays as it is', (reply) => {
  expect(polishReply(reply, 1)).toBe(reply);
});

test.each([
  ['slashes', `Done. a${'/'.repeat(64_000)}a`],
  ['closers', 'Hope this helps. '.repeat(8000)],
  ['stops', `Done. Hope this helps${'.'.repeat(64_000)}\r.`],
])('takes no time with thousands of %s', (_, reply) => {
  const start = process.threadCpuUsage();
  polishReply(reply, 1);
  // The usage is in microseconds, so this allows 500 ms of the thread's own work; waiting on a
  // busy machine doesn't count.
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(500);
});
