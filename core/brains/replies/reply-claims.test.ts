/*
 * Checks what a reply says against what was done. `unbackedPromise` looks for announced work and
 * weighs it against started work and open projects, `claimsSent` and `claimsAlarm` judge wording
 * alone, and `guardSentClaims` goes on to search the activity for proof before it adds a note. No
 * model or real tool is involved.
 */
import { describe, expect, test } from 'vitest';
import type { Activity, JsonObject } from '../../foundation/vocabulary/records.ts';
import { unbackedPromise } from './promises.ts';
import { claimsAlarm, claimsSent, guardSentClaims } from './reply-claims.ts';

describe('promises of work', () => {
  // Sentences are read from the last to the first. "It's 42." after "Let me check." counts as the
  // work itself, while "It might take a few minutes." is padding and leaves the promise open. Any
  // question mark in the vorl's own words clears the reply, and so does a length over 420: the row
  // with 410 x's has 422 characters.
  test.each([
    ["I'll look into it and let you know.", true],
    ['Sure! I’m on it.', true],
    ["It's late. I will quickly organise the photos", true],
    ["I'm researching flights to Lisbon.", true],
    ['Give me a sec', true],
    ['Porto is lovely. Let me look that up for you! It might take a few minutes.', true],
    ["Sure, I'll write you a poem about rain!", true],
    ["If you want, I'll book it.", false],
    ["I can't say when, I'll check.", false],
    ['Shall I book it? ', false],
    ['The weather is on its way.', false],
    ["It'll take about 20 minutes.", false],
    ["Sure, I'll write you a little one:\n\nRain on the roof,\na drum so soft.", false],
    ["Let me check. It's 42.", false],
    ["I'll look into it. What's your budget?", false],
    ["I'll tell you a story. Once upon a time there was a fox.", false],
    ['Write: "I\'ll get back to you tomorrow."', false],
    [`I'll check. ${'x'.repeat(410)}`, false],
    ['', false],
  ])('"%s": %s', (reply, promised) => {
    // Nothing is started and no project is open, so the wording alone decides.
    expect(unbackedPromise(reply, { started: false, projects: [] }) !== null).toBe(promised);
  });

  test('are backed by a call that started work, or by a project about the same thing', () => {
    const reply = "I'm researching flights to Lisbon.";
    // Two shared content words are needed. This project has "flights" and "Lisbon" in common with
    // the reply; the one about photos has only "Lisbon".
    const flights = { title: 'Cheap flights', goal: 'Find a flight to Lisbon in May' };
    const photos = { title: 'Photos of Lisbon', goal: 'Find some' };
    expect(unbackedPromise(reply, { started: true, projects: [] })).toBeNull();
    expect(unbackedPromise(reply, { started: false, projects: [photos, flights] })).toBeNull();
    expect(unbackedPromise(reply, { started: false, projects: [photos] })).not.toBeNull();
    // Hardly a word here is both long enough and uncommon, so fewer than two are left to compare,
    // and any open project will do as backing.
    const vague = "I'm still working on it, I'll let you know when it's done!";
    expect(unbackedPromise(vague, { started: false, projects: [photos] })).toBeNull();
  });
});

describe('claims that something was sent', () => {
  test.each([
    ["I've sent the email.", true],
    ['I have just emailed Sam.', true],
    ['Done. Email sent.', true],
    ['The messages have been sent.', true],
    ['I sent it off', true],
    ["I haven't sent the email yet.", false],
    ["Once I've sent the email you'll know.", false],
    ['You sent me an email.', false],
    ['I sent you the recipe in my last message.', false],
    ["Here's a draft:\n\nHi Anna,\n\nI've sent you the report by email.", false],
  ])('"%s": %s', (reply, claimed) => {
    expect(claimsSent(reply)).toBe(claimed);
  });

  // One tool entry with a fixed time, so that a row can place `since` after it. Times are compared
  // as strings, which works only while both have the same format.
  const activity = (data: JsonObject): Activity[] => [
    {
      id: 'act_1',
      vorlId: 'vorl_1',
      taskId: null,
      type: 'tool',
      summary: '',
      data,
      createdAt: '2026-09-29T09:00',
    },
  ];

  // Proof is either a known sending tool or the effect "communicate", which lets an app's tool
  // with an unknown name count. A failed call or one before `since` proves nothing.
  test.each<[string, JsonObject, string | undefined, boolean]>([
    ['a mail went out', { tool: 'mail_send' }, undefined, true],
    ['an app sent something', { tool: 'chat__post', effect: 'communicate' }, undefined, true],
    ['the mail failed', { tool: 'mail_send', isError: true }, undefined, false],
    ['it was before', { tool: 'mail_send' }, '2026-09-29T10:00', false],
    ['mail was only read', { tool: 'mail_read', effect: 'read' }, undefined, false],
  ])('are checked with what was done: %s', (_, data, since, stands) => {
    const guarded = guardSentClaims('Email sent.\n', activity(data), 'Nothing was sent.', since);
    // A reply that stands keeps even its trailing line break; one that gets the note is trimmed at
    // the end first, so exactly one blank line parts them.
    expect(guarded).toBe(stands ? 'Email sent.\n' : 'Email sent.\n\nNothing was sent.');
  });
});

// Offers, conditions, questions and instructions to the owner must not count: a false hit would
// deny an alarm nobody claimed. "Remind you that" tells something now, whereas "remind you to"
// promises a later call.
test.each([
  ["I've set an alarm for 7:00 tomorrow.", true],
  ['⏰ Alarm set for 7!', true],
  ['Done! Your timer is set for 10 minutes.', true],
  ["Okay, I'll wake you at 7.", true],
  ["I'll remind you to call Ana.", true],
  ["I'll remind you that it's late.", false],
  ["I haven't set an alarm yet.", false],
  ['I can set an alarm for you. What time?', false],
  ["I'll remind you if you tell me when.", false],
  ['Set the timer for 20 minutes, then drain them.', false],
  ['Alles klar, ich habe deinen Wecker auf 7 Uhr gestellt.', true],
  ['Ich wecke dich morgen um 7!', true],
  ['Ich habe noch keinen Wecker gestellt.', false],
  ["C'est noté, j'ai mis une alarme à 7h.", true],
  ['He puesto una alarma para las 7.', true],
  ['¿Quieres que te despierte a las 7?', false],
])('"%s" says that something will ring: %s', (reply, claimed) => {
  expect(claimsAlarm(reply)).toBe(claimed);
});

test.each(['“', '"', '``` ` ', 'I sent '])('takes no time with thousands of %j', (piece) => {
  const start = performance.now();
  // `repeat` drops the fraction of the count, so each piece gives a text of nearly 50,000
  // characters whatever its length.
  claimsSent(piece.repeat(50_000 / piece.length));
  expect(performance.now() - start).toBeLessThan(2000);
});
