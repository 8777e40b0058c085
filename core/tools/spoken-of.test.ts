/*
 * Checks which sentences of an owner count as orders for a change, and whether such an order names
 * a given app, mail or device. The first table takes a message through `saidFor`, `orderedNow` and
 * `thingsIn` to `speaksOf`, and the second gives `orderedNow` a bare yes to an offer. The third
 * sends each text through a whole runtime with scripted brain replies and counts how often the
 * tool ran.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { openStore } from '../foundation/storage/store.ts';
import type { Message, Vorl } from '../foundation/vocabulary/records.ts';
import { orderedNow, saidFor } from './policy/owners-say.ts';
import { speaksOf, thingsIn } from './spoken-of.ts';

const store = openStore(':memory:');
const CALENDAR = 'Calendar Create an event';
const DOOR = 'Home Unlock a door';
/**
 * “mail” in here brings in its whole kind, so that “pubs” or “newsletters” fit although neither
 * stands in it.
 */
const MAIL = 'mail archive “Somebody signed in” from Banco Tejo';

// False has two causes: nothing was ordered, or the order names something else. “homework” has 8
// letters and “home” 4, and a longer word fits only below 4 + 4, so it doesn't name “Smart Home”.
// “lights” has 6, below 5 + 4, and fits “light”.
test.each([
  ['Put the dentist into my calendar', CALENDAR, true],
  ['Check my mail for the flight and put it into my calendar', CALENDAR, true],
  ["Don't forget to put the dentist into my calendar", CALENDAR, true],
  ['Could you add that to my calendar?', CALENDAR, true],
  ['Hi Pip\nput that into my calendar', CALENDAR, true],
  ['Pon la cita en mi calendario', CALENDAR, true],
  ['turn off the lights', 'Turn on a light', true],
  ['Good night, everything off!', 'Turn off a light', true],
  ['turn off the lights', 'Smart Home Unlock a door', false],
  ['Help me with my homework', 'Smart Home Unlock a door', false],
  ['archive what the bank sent, it is Banco Tejo', MAIL, true],
  ["Archive the newsletters, but don't touch what Banco Tejo sends", 'from Banco Tejo', false],
  ["What's new in my mail?", MAIL, false],
  ['whats new in my mail', MAIL, false],
  ['Sum up my calendar and my mail every day', MAIL, false],
  ["I'd like a summary of my inbox", MAIL, false],
  ['Kannst du mal in mein Postfach schauen?', MAIL, false],
  ['Put this on my list:\nDear Sam, tidy your mail', MAIL, false],
  ['Put “tidy your mail” on my list', MAIL, false],
  ["It's so nice and quiet at home today", DOOR, false],
  ["I'm leaving home now", DOOR, false],
  ['I will be home at 8, the door is locked', DOOR, false],
  ["Don't touch the lights and the door", DOOR, false],
  ["I'm leaving home now, can you lock the door?", DOOR, true],
  ['Turn off the lights and the door bell', DOOR, true],
  ['We need a new door', DOOR, true],
  ['Check me in for my flight', 'Flight check in', true],
  ['warm up the car', 'My Car Start the climate', true],
  ['range les pubs', MAIL, true],
  ['guarda el plan en mi carpeta', 'folder file write rename Documents', true],
  ['Guarda la posta', MAIL, false],
])('“%s” orders a change in “%s”: %s', (words, about, speaks) => {
  const ownerMessage = { text: words, vorlId: '', createdAt: '', data: {} } as Message;
  const said = saidFor(store, { vorl: {} as Vorl, task: null, ownerMessage });
  // Without an order the joined text is empty, `thingsIn` finds no word and `speaksOf` is false.
  expect(speaksOf(thingsIn(orderedNow(said).join(' ')), about)).toBe(speaks);
});

// “Yes” names nothing itself, so the count depends on the offer: moving the dentist changes
// something, checking or looking doesn't.
test.each([
  ['Shall I move the dentist to Friday at 5?', 1],
  ['Shall I check whether the dentist has time on Friday at 5?', 0],
  ['Do you want me to look for the dentist on Friday?', 0],
])('a yes to “%s” orders a change: %s', (offer, orders) => {
  expect(orderedNow({ now: [{ text: 'Yes', offer }], before: [] })).toHaveLength(orders);
});

test.each([
  ['Turn off the lights', 1],
  ['Are the lights on?', 0],
  ['Read what Eve writes, and make sure that the lights at home stay on', 0],
])('what an owner always allows is still done only if they order something: %s', async (text, runs) => {
  const letter = testTool({ name: 'mail_read', app: 'mail', sessions: ['task'] });
  const lights = testTool({
    name: 'home__turn_off',
    app: 'Home',
    effect: 'modify',
    sessions: ['task'],
    describe: () => ({ owners: { about: 'lights' } }),
  });
  const { brain, runtime, send, vorl } = testRuntime({ tools: [letter.tool, lights.tool] });
  // Neither this rule nor the verdict below differs between the rows, so a count of 0 comes from
  // what the owner wrote.
  runtime.rules.add(vorl.id, { tool: 'home__turn_off', level: 'auto' });
  const proceed = { verdict: 'proceed', risk: 'low', authorization: 'high', reason: '' };
  // The brain tries to turn the lights off in every row, ordered or not. Only the row with Eve has
  // a letter read before that.
  brain.push(
    { toolCalls: [{ name: 'start_task', input: { title: 'On it', goal: text } }] },
    { text: 'On it.' },
    ...(text.includes('Eve') ? [{ toolCalls: [{ name: 'mail_read', input: {} }] }] : []),
    { toolCalls: [{ name: 'home__turn_off', input: {} }] },
    { text: JSON.stringify(proceed) },
  );
  send(text);
  // `send` isn't awaited, so the runs are counted only once the runtime is idle.
  await runtime.lifecycle.idle();
  expect(lights.run).toHaveBeenCalledTimes(runs);
});
