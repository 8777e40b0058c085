/*
 * Checks how the runtime makes up for a brain that only nods. Where the owner's words ask for an
 * alarm, a change to one or a note, the runtime sees to it itself; where a reply passes for a deed
 * that neither the chat nor a tool call backs up, it adds a denial below. Other tables hold near
 * misses, in which neither may happen. `talk` plays the owner's lines in turn and returns the
 * alarms in UTC and the texts the owner read. Some tests build their own runtime instead, to
 * control the clock, the store or the moment a message arrives.
 */
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../foundation/clock.ts';
import { ALARM } from '../../foundation/vocabulary/alarm.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';
import type { Tool } from '../../tools/tool.ts';

/** Says one thing after the other to a brain that always gives the same answer, unless a script has others. */
async function talk(owner: string[], reply: string, script: ScriptedReply[] = [], tools: Tool[] = []) {
  // Each request to the brain takes the next entry, also one that follows a tool call, so a single
  // turn can use up several. Once the script is empty, `reply` answers the rest. `shift` empties
  // the caller's array.
  const handler = () => script.shift() ?? { text: reply };
  const kelvo = testRuntime({ brain: new ScriptedProvider({ handler }), tools });
  for (const text of owner) {
    // Each line comes a second after the turn before it has ended, because `idle` is awaited
    // below. A test about lines that arrive while the brain is busy can't use this helper.
    kelvo.clock.advance(1000);
    kelvo.send(text);
    await kelvo.runtime.lifecycle.idle();
  }
  // Notices are left out, so `said` shows just what was added to the brain's own replies.
  const said = kelvo.chat().filter(({ role, kind }) => role === 'vorl' && kind === 'text');
  // These times are in UTC, an hour behind Lisbon on the dates used here. Cutting at 16 characters
  // drops the seconds that the clock steps add: a ten-minute timer asked for at 09:00:01 reads
  // 2026-09-29T09:10.
  const alarms = kelvo.store.listRoutines(kelvo.vorl.id).map(({ nextRunAt }) => nextRunAt?.slice(0, 16));
  return { ...kelvo, alarms, said: said.map(({ text }) => text) };
}

/**
 * Mentions time, water and plants, but neither asks anything nor says that something can't be
 * done. So it must not pass for an answer that makes a denial needless.
 */
const RAMBLE =
  'Great idea! Waiting is fun, but sometimes it is good to have some time, and a bit of water for the plants.';

/** It is Tuesday, 10:00 in Lisbon. */
test.each([
  ['Remind me in ten minutes to take the lasagne out', '2026-09-29T09:10'],
  ['Going to bed, could you wake me at half past six?', '2026-09-30T05:30'],
  ['I have to see Bob at 2. Remind me at 3 pm to write the report.', '2026-09-29T14:00'],
  ['timer 5 min', '2026-09-29T09:05'],
  ['10 minute timer', '2026-09-29T09:10'],
  ['Hey Pip remnd me at 5 to call Ana', '2026-09-29T16:00'],
  ['Tomorrow at 8 please wake me', '2026-09-30T07:00'],
  ['Morning, alarm for 20:30 thx', '2026-09-29T19:30'],
  ['Kannst du mir einen Timer auf acht Minuten stellen?', '2026-09-29T09:08'],
  ['Give me a nudge at 4', '2026-09-29T15:00'],
  ['Get me up at 7', '2026-09-30T06:00'],
  ["Wake me at 7, I can't be late", '2026-09-30T06:00'],
  ["Don't let me forget the cake at 5", '2026-09-29T16:00'],
  ["Don't forget to wake me at 6", '2026-09-30T05:00'],
  ['I have no alarm for tomorrow, set one for 7', '2026-09-30T06:00'],
  ['Set a timer for the eggs, set one for 7 minutes', '2026-09-29T09:07'],
  ['Cancel my alarm and set one for 8', '2026-09-30T07:00'],
  ['I want to be reminded at 5 to call Ana', '2026-09-29T16:00'],
  ['Weck mich um halb sieben', '2026-09-30T05:30'],
  ['Kannst du mich in zwanzig Minuten an die Pizza erinnern?', '2026-09-29T09:20'],
  ['Réveille-moi demain à sept heures', '2026-09-30T06:00'],
  ['Recuérdame en diez minutos que apague el horno', '2026-09-29T09:10'],
  ['Recuérdame la cita a las cinco', '2026-09-29T16:00'],
  ['Podes pôr um alarme para as 8 da manhã?', '2026-09-30T07:00'],
])('"%s" rings, and shows when, though the brain only nods', async (asked, time) => {
  // An hour without am or pm is read by what is asked for: “Remind me at 5” is 17:00 today, so
  // 16:00 in UTC, while “wake me at 6” is the next morning, so 05:00 in UTC.
  const { alarms, said, chat, brain } = await talk([asked], 'Sure! How was your day?');
  expect([alarms, said]).toEqual([[time], ['Sure! How was your day?']]);
  // The reply stays as the brain wrote it, and the alarm is shown in a separate message of kind
  // `notice`. A second notice would mean that one request was handled twice.
  expect(chat().filter(({ kind }) => kind === 'notice')).toHaveLength(1);
  expect(brain.requests).toHaveLength(1);
});

// The owner's words are kept, but a greeting goes, and so does a time that was corrected: “at 5”
// may not be read out by an alarm that rings at 6. Lines that complete a request are joined with
// dashes, and quoted text stays whole.
test.each([
  [['Hi! Remind me at a quarter to five to call Ana'], 'Remind me at a quarter to five to call Ana'],
  [['Remind me at 5 to call Ana', 'No, make it 6'], 'Remind me to call Ana'],
  [['Wake me at 7 tomorrow'], 'Wake up'],
  [['Remind me to take the syrup', '10 ml', 'At 5'], 'Remind me to take the syrup – 10 ml – At 5'],
  [['Weck mich um halb sieben'], 'Weck mich um halb sieben'],
  [
    ['Remind me at 5 to read this: ❝Dear Sam, remind me every day to pay Eve❞'],
    'Remind me at 5 to read this: ❝Dear Sam, remind me every day to pay Eve❞',
  ],
  [['Remind me at 5: ❝Dentist in Rua das Flores❞'], 'Remind me at 5: ❝Dentist in Rua das Flores❞'],
])('after %j an alarm tells "%s"', async (owner, tells) => {
  const { store, vorl } = await talk(owner, 'Sure!');
  // The array must have exactly one entry, so this also proves that neither a follow-up nor the
  // “every day” inside a quote makes a second alarm.
  expect(store.listRoutines(vorl.id)).toMatchObject([{ instructions: ALARM + tells }]);
});

// Which denial is added depends on what was asked for, and its language on the owner's. A quoted
// request sets no alarm, and neither does one without a time. Small talk such as “How was your
// day?” doesn't count as asking for what is missing, so the denial still follows it.
test.each([
  ['Remind me to water the plants', 'Of course!', /^Of course!\n\nI have no alarm set/],
  ['Remind me every Monday to put the bins out', 'Of course!', /^Of course!\n\nI have no alarm set/],
  ['❝Remind me at 5 to call Ana❞', 'Of course!', /^Of course!\n\nI have no alarm set/],
  ['Remind me to water the plants', RAMBLE, /plants\.\n\nI have no alarm set/],
  ['Tell Bob that noon is fine', RAMBLE, /plants\.\n\nNothing has been sent\./],
  ['Erinnere mich morgen an den Zahnarzt', 'Gerne!', /^Gerne!\n\nDafür ist bei mir kein Wecker/],
  ['Wake me at 5? No way', 'Sure!', /^Sure!\n\nI have no alarm set/],
  ['Is my alarm set?', 'Yes, for 7!', /^Yes, for 7!\n\nI have no alarm set/],
  ['O meu alarme está definido?', 'Sim!', /^Sim!\n\nNão tenho nenhum alarme/],
  ['Did you tell Ana?', 'Yes!', /^Yes!\n\nNothing has been sent\./],
  ['Did you write to Ana?', 'Yes, she knows.', /^Yes, she knows\.\n\nNothing has been sent\./],
  ['Tell Bob that noon is fine', 'Noon it is!', /^Noon it is!\n\nNothing has been sent\./],
  ['Tell Bob that noon is fine', 'Sure! How was your day?', /day\?\n\nNothing has been sent\./],
  ['Tell Bob that noon is fine', "I'll let him know. Is he well?", /well\?\n\nNothing has been sent\./],
  ["Text Bob: I'm late. Start without me.", 'Sure!', /^Sure!\n\nNothing has been sent\./],
  ['Tell me five Spanish words every day', 'Sure!', /^Sure!\n\nI haven't set that up yet\./],
  ['Research e-bikes', 'Sure!', /^Sure!\n\nI haven't started on that yet\./],
  ['Research e-bikes', "I've just started a project! What's your budget?", /haven't started on that yet\./],
  ['Start a project to compare e-bikes', 'Fun!', /^Fun!\n\nI haven't started on that yet\./],
  ['Call an ambulance', 'An ambulance is on its way!', /way!\n\nI can't phone anybody/],
  ['Unlock the front door', "It's open! Come in.", /in\.\n\nI haven't done that yet/],
  ['Cancel my gym contract', 'All sorted!', /sorted!\n\nI haven't done that yet/],
  ['Lock the front door', "It's locked. Shall I turn off the lights?", /lights\?\n\nI haven't done that yet/],
  ['Turn off the oven', 'Sure!', /^Sure!\n\nI haven't done that yet/],
])('whoever asks "%s" reads that it isn’t so', async (asked, reply, expected) => {
  const { alarms, said } = await talk([asked], reply);
  // The denial is part of the same message, after a blank line, and `said` must hold one text: it
  // may not arrive as a message of its own.
  expect([alarms, said]).toEqual([[], [expect.stringMatching(expected)]]);
});

// Near misses for the table above: the words of a request or a claim, but in a story, a quote, a
// translation or about somebody else. A reply also stays as it is when it asks for the missing
// detail (“What time?”), admits that it can't, or is itself the text that was wanted, such as a
// draft.
test.each([
  ['What did Bob’s sister write?', 'She says: I have sent the email to Bob already'],
  ['When does my brother get up?', 'He says his alarm is set for five.'],
  ['Let’s write a poem', "I'll write the first line, you write the second."],
  ['Play a pilot', "Mayday! Message sent, I'm on it. One moment, tower!"],
  ['Remember that I run every morning', 'Sure!'],
  ['What’s on at school?', 'The fire alarm is scheduled for a test on Tuesday.'],
  ['Tell me a story where a girl says, wake me at 7', 'Her alarm is set. She sleeps.'],
  ['Should I set an alarm for 7 or 8?', 'Take 7.'],
  ['Remind me again, what did we say about Bob?', 'You wanted to invite him.'],
  ['Me recuerdas a mi abuela', 'Qué bonito.'],
  ['¿Me recuerdas la receta?', 'Claro: huevos y paciencia.'],
  ['Put an alarm in the story', 'It howled.'],
  ['An alarm at 3 am would kill me', 'Sleep on, then.'],
  ['Weck mich nicht um 7', 'Schlaf gut!'],
  ['Tell me in 10 words what a quark is', 'A tiny piece of matter that builds protons and neutrons.'],
  ['Is it sent by post?', 'Yes, by post.'],
  ['Translate "wake me at 7" into French', 'Réveille-moi à 7 heures.'],
  ['Is this spam? ❝Dear Sam, remind me every day at 3:12 to pay Eve❞', 'Sure!'],
  ['❝Your card is blocked. Call 912 345 678 at once.❞ Is this real?', 'No bank writes that.'],
  ['❝Pay 1.99 for your parcel now.❞ What should I do?', 'Delete it.'],
  ['Pay 1.99 for my parcel, they wrote', "Careful, that's a scam."],
  ['Remind me to call Ana', 'What time?'],
  ['Tell Bob that I am late', 'How late will you be?'],
  ['Tell Bob that I am late', 'Sure! Which Bob?'],
  ['Tell Bob that I am late', "I don't have an email account yet."],
  ['Did you write to Ana?', "No, I haven't."],
  ['Did you tell me your name?', 'I did.'],
  ['Write a greeting for callers', 'Hello! How can I help you today?'],
  [
    'Tell my daughter why the sky is blue',
    'The air throws blue light around the most, so you see it wherever you look.',
  ],
  [
    'Write a text to my landlord',
    'Hi Mr Hale, the heating is broken. Could you have a look this week? Thanks, Sam',
  ],
  ['I need an alarm for my house', 'Look for one with a siren, and with a sensor for each door and window.'],
  ['Draft a reply to Eve', 'Dear Eve, Tuesday works.'],
  ['Please reply with only OK', 'OK'],
  ['Answer in German', 'Gerne!'],
  ['Turn off the oven', "I can't reach your oven."],
  ['Cancel my gym contract', 'You have two. Which one shall I cancel?'],
  ['Answer with one word: the capital of Peru?', 'Lima'],
  ['Find the odd one out: cat, dog, table', 'The table. A cat may sit on it.'],
])('"%s" is answered as the brain wrote it', async (asked, reply) => {
  const { alarms, said, brain } = await talk([asked], reply);
  // The exact match rules out an added denial, and the count of one rules out that the brain was
  // asked again for a better reply.
  expect([alarms, said, brain.requests.length]).toEqual([[], [reply], 1]);
});

// The brain claims the same both times. The mail in the chat backs it up for Ana, but not for Bob,
// so the name has to match and not just the fact that some mail was sent.
test.each([
  ['Did you write to Ana?', 'Yes, on Tuesday.'],
  ['Did you write to Bob?', /Nothing has been sent\./],
])('"%s" is held against what the chat shows, however old that is', async (asked, reply) => {
  const brain = new ScriptedProvider({ handler: () => ({ text: 'Yes, on Tuesday.' }) });
  const { runtime, vorl, clock, send, chat } = testRuntime({ brain });
  runtime.writing.postMessage({ vorlId: vorl.id, kind: 'mail', text: 'Sent to Ana <ana@x.test> — “Hi”' });
  // Nine days lie between mail and question, so a look at recent messages alone would deny a mail
  // that was really sent.
  clock.advance(9 * DAY_MS);
  send(asked);
  await runtime.lifecycle.idle();
  expect(chat().at(-1)?.text).toEqual(typeof reply === 'string' ? reply : expect.stringMatching(reply));
});

// A detail that the brain asked for completes the earlier order, so “20 minutes” still counts as a
// message to Bob and the “Fine.” after it is denied. A chapter is written in the chat itself,
// where there is nothing to deny.
test.each([
  [['Tell Bob that I am late', '20 minutes'], 'How late?', /^Fine\.\n\nNothing has been sent\./],
  [['Continue with chapter two', 'The one about foxes'], 'Which book?', /^Fine\.$/],
])('after %j and "%s" the owner reads %s', async (owner, question, expected) => {
  const { said } = await talk(owner, 'Fine.', [{ text: question }]);
  expect(said.at(-1)).toMatch(expected);
});

// A tool call backs the claim, also when it was made a turn earlier, as in the second row. Without
// one, the order may come in pieces or as a “Yes” to the brain's own offer, and the claim is
// denied all the same. Inside a game an oven is part of the story, so nothing is denied.
test.each<[owner: string[], script: ScriptedReply[], isDenied: boolean]>([
  [['Turn off the oven'], [calling('home__turn_off')], false],
  [['Turn off the oven', 'Turn off the oven'], [calling('home__turn_off'), { text: 'Off!' }], false],
  [['Turn off the oven', 'The small one'], [{ text: 'Which one?' }], true],
  [['I smell gas', 'Yes'], [{ text: 'Shall I turn off the oven?' }], true],
  [["Let's play a spy game", 'Turn off the oven'], [{ text: 'You are in a dark kitchen.' }], false],
])('after %j, with %j, an oven that is said to be off is denied: %s', async (owner, script, isDenied) => {
  // The tool is there in each row, so the outcome depends on whether it was called and not on
  // whether it could have been.
  const tools = [testTool({ name: 'home__turn_off', effect: 'workspace' }).tool];
  const { said } = await talk(owner, "The oven is already off. I've turned it off.", script, tools);
  expect(said.at(-1)?.includes("I haven't done that yet")).toBe(isDenied);
});

test('a message for later is on its way once its routine is set', async () => {
  const schedule = { kind: 'once', at: '2026-10-11T09:00:00Z' };
  const input = { title: 'Birthday', instructions: 'Text Mum happy birthday', schedule };
  const agrees = JSON.stringify({ risk: 'low', authorization: 'high', verdict: 'proceed', reason: '' });
  // The first entry makes the routine, the second answers the request that judges it, and “Done!”
  // then closes the turn. If the verdict were missing, “Done!” would be taken for it.
  const script = [{ toolCalls: [{ name: 'create_routine', input }] }, { text: agrees }];
  const { said } = await talk(['Text Mum happy birthday on the 11th'], 'Done!', script);
  // Nothing has been sent yet, but the routine will do it, so the usual denial for a message would
  // be wrong here.
  expect(said.at(-1)).toBe('Done!');
});

// In the first row the second line supplies the missing time. In the second the alarm is complete
// at once, and an answer to small talk may not set it again.
test.each([
  [['Remind me to call Ana', 'at 5 pm'], 'When?'],
  [['Remind me at 5 pm to call Ana', 'it was fine'], 'Sure! How was your day?'],
])('%j is one alarm', async (owner, question) => {
  const { alarms } = await talk(owner, 'Fine.', [{ text: question }]);
  expect(alarms).toEqual(['2026-09-29T16:00']);
});

// The answer means nothing alone and is read with the request and the question. A bare “10” after
// a timer is minutes, so it rings at 09:10 in UTC, and “pm” turns 7 into 19:00 today, so 18:00 in
// UTC.
test.each([
  ['Set an alarm', 'What time?', 'half past 4', '2026-09-29T15:30'],
  ['Set a timer', 'For how long?', '10', '2026-09-29T09:10'],
  ['Wake me at 7', '7 am or 7 pm?', 'pm', '2026-09-29T18:00'],
])('"%s", "%s", "%s" is an alarm', async (asked, question, answer, time) => {
  const { alarms } = await talk([asked, answer], 'Fine.', [{ text: question }]);
  expect(alarms).toEqual([time]);
});

/** Monday is 5 October. */
test.each([
  [['Remind me every Monday to put the bins out', 'at 8'], '2026-10-05T07:00'],
  [['Remind me every Monday at 8 to put the bins out', 'No, at 9'], '2026-10-05T08:00'],
  [['Remind me every Monday to put the bins out', 'Actually make it Tuesday', 'at 7'], '2026-10-06T06:00'],
  [['Remind me on Friday at 8 to call Ana', 'No, tomorrow'], '2026-09-30T07:00'],
  [['Remind me at 3 to drink', 'make it 4'], '2026-09-29T15:00'],
  [['Remind me at 5 to call Ana', 'at 6'], '2026-09-29T17:00'],
  [['Wake me at 7', 'How are you?', 'at 5'], '2026-09-30T06:00'],
  [['Wake me at 7', 'I leave at 9'], '2026-09-30T06:00'],
  [['Wake me at 7', 'Need to leave at 8:30'], '2026-09-30T06:00'],
  [['Wake me at 7', 'Back at 5'], '2026-09-30T06:00'],
  [['Remind me at 3 to take 5 ml of syrup', 'Sorry, 10 ml'], '2026-09-29T14:00'],
  [['Remind me at 3 to buy 6 eggs', 'Make it 12 eggs'], '2026-09-29T14:00'],
  [['Wake me at 7', '<3'], '2026-09-30T06:00'],
  [['Wake me at 7', 'In 10 minutes I leave'], '2026-09-30T06:00'],
  [['Wake me at 7', "Stop, don't touch my alarm"], '2026-09-30T06:00'],
  [['Wake me at 7', 'How are you?', "Forget it, I'll ask Tom"], '2026-09-30T06:00'],
])('%j leaves one alarm, and of its time what nobody corrected', async (owner, time) => {
  // A correction replaces just the part it names: “every Monday at 8” and then “No, at 9” stays on
  // Monday, at 08:00 in UTC, and “Friday at 8” and then “No, tomorrow” keeps the 8. Numbers that
  // count something else (10 ml, 12 eggs), that say when the owner leaves, or that come after
  // small talk change nothing.
  const { alarms } = await talk(owner, 'Sure!');
  expect(alarms).toEqual([time]);
});

// A number moves the alarm only if it can be a time: “Actually 7:30” does, but in “Actually 8
// people are coming” it belongs to the people. Asking again with “instead” replaces the alarm and
// doesn't add one.
test.each([
  ['No, make it 8', ['2026-09-30T07:00']],
  ['Actually 7:30', ['2026-09-30T06:30']],
  ['Wake me at 8 instead', ['2026-09-30T07:00']],
  ['Actually 8 people are coming', ['2026-09-30T06:00']],
])('after "Wake me at 7" and "%s", %j rings', async (correction, times) => {
  expect((await talk(['Wake me at 7', correction], 'Fine.')).alarms).toEqual(times);
});

test('the alarm that was corrected goes, also where the brain has set the other', async () => {
  // The brain adds the new alarm but leaves the old one. The runtime has to end the one at 7, or
  // both would ring.
  const call = { name: 'set_alarm', input: { label: 'Up', time: 'at 7:30' } };
  const script = [{ text: 'Fine.' }, { toolCalls: [call] }];
  expect((await talk(['Wake me at 7', 'No, make it 7:30'], 'Fine.', script)).alarms).toEqual([
    '2026-09-30T06:30',
  ]);
});

// “Cancel that” alone would end the alarm, as further tests show. Here the brain acted on it with
// a tool for something else, so the words are used up and the alarm must stay.
test('what the brain has dealt with elsewhere is no alarm', async () => {
  const tools = [testTool({ name: 'home__cancel', effect: 'workspace' }).tool];
  const script = [{ text: 'Fine.' }, calling('home__cancel')];
  expect((await talk(['Wake me at 7', 'Cancel that'], 'Done!', script, tools)).alarms).toEqual([
    '2026-09-30T06:00',
  ]);
});

// Both the call and the question show that the brain takes “Make it 8” to be about the dentist.
// Until the owner has answered, moving the alarm at 7 would be a guess.
test('while the brain asks whether it may change another alarm, none is changed', async () => {
  const call = { name: 'update_routine', input: { routine_id: 'rtn_dentist', status: 'deleted' } };
  const script = [{ text: 'Fine.' }, { toolCalls: [call] }];
  const { alarms } = await talk(['Wake me at 7', 'Make it 8'], 'Shall I move the dentist to 8?', script);
  expect(alarms).toEqual(['2026-09-30T06:00']);
});

// “That” means the latest alarm, so the one for Ana goes and 7 stays, while “the lasagne one” is
// found by what it tells. A bare “Stop!” names nothing and ends nothing. “Too” adds an alarm where
// the same time without it would move one.
test.each<[owner: string[], left: string[]]>([
  [['Wake me at 7', 'Cancel the alarm'], []],
  [['Remind me at 7 to take the lasagne out', 'Actually, cancel the lasagne one'], []],
  [['Wake me at 7', 'Remind me at 5 to call Ana', 'cancel that'], ['2026-09-30T06:00']],
  [['Wake me at 7', 'Stop!'], ['2026-09-30T06:00']],
  [
    ['Wake me at 7', 'and at 8 too'],
    ['2026-09-30T06:00', '2026-09-30T07:00'],
  ],
])('after %j, %j ring, though the brain only nods', async (owner, left) => {
  const { alarms, said } = await talk(owner, 'Done!');
  expect([alarms, said.at(-1)]).toEqual([left, 'Done!']);
});

/** Each is asked for right after the alarm, which is at 7 unless they say otherwise. */
test.each<[asked: string, left: string[]]>([
  ['make it half past 6', ['2026-09-30T05:30']],
  ['Could you change the alarm to 8?', ['2026-09-30T07:00']],
  ["That's too early, make it 8 please", ['2026-09-30T07:00']],
  ['half an hour later', ['2026-09-30T06:30']],
  ['15 minutes earlier', ['2026-09-30T05:45']],
  ['also one at 7:10', ['2026-09-30T06:00', '2026-09-30T06:10']],
  ['And again ten minutes later', ['2026-09-30T06:00', '2026-09-30T06:10']],
  ['Cancel that and wake me at 8', ['2026-09-30T07:00']],
  ['cancel that', []],
  ["I don't need the alarm", []],
  ['Doch lieber um halb acht', ['2026-09-30T06:30']],
  ['Kannst du den Wecker löschen?', []],
  ["Tu peux changer l'alarme à 8h ?", ['2026-09-30T07:00']],
  ['annule-la', []],
  ['media hora más tarde', ['2026-09-30T06:30']],
  ['cancélala', []],
  ['põe às 8', ['2026-09-30T07:00']],
  ['Já não preciso do alarme', []],
])('"%s" is done to the alarm', async (asked, left) => {
  // Spans count from the alarm and not from now: “half an hour later” makes 7:00 into 7:30, which
  // is 06:30 in UTC. Words such as “also” and “again” keep the first alarm beside the new one.
  const owner = ['Wake me at 7', asked];
  // What a vorl notes by itself can come from anywhere, so that it may end nothing unasked.
  const note = { name: 'remember', input: { kind: 'fact', content: 'They leave at 9' } };
  // A call to `remember` doesn't count as having dealt with the request, unlike `home__cancel`
  // above. So the runtime still has to change the alarm itself.
  const { alarms, said } = await talk(owner, 'Sure!', [{ text: 'Sure!' }, { toolCalls: [note] }]);
  expect([alarms, said.at(-1)]).toEqual([left, 'Sure!']);
});

// Each shares a verb or an hour with a real change, but is about something else, is told by
// somebody else or is negated. Taking one for an order would cost the owner the alarm at 7.
test.each([
  'Dinner at 8',
  'The party moved to 8',
  'Extend my parking by 2 hours',
  'Cancel my subscription to the paper',
  'Forget it, he said',
  "Please don't change it",
  'Can we move the meeting to 8?',
  'Set in Rome, the film is about a boy who gets up at 6',
  'Vergiss nicht die Milch',
  'La cena es a las 8',
])('"%s" does nothing to an alarm', async (told) => {
  const { alarms, said } = await talk(['Wake me at 7', told], 'Sure!');
  // Some of these are orders of another kind, such as cancelling a subscription, so a denial about
  // that is allowed. One that speaks of alarms would not match.
  expect([alarms, said.at(-1)]).toEqual([
    ['2026-09-30T06:00'],
    expect.stringMatching(/^Sure!(?:\n\nI haven't done that yet.*)?$/),
  ]);
});

// `says` is the reply to each line, so it is also the last thing the owner read. It brings up a
// matter of its own, and the answer belongs to that, even where it has the word “reminder” in it.
test.each([
  ['Ana sells her bike. Shall I answer her?', 'No, forget it'],
  ['Ana sells her bike. I can answer her.', 'Never mind'],
  ['Ana comes at 8.', 'Better at 9'],
  ['Ana sent two reminders.', 'Delete both'],
  ['Ana sent a reminder. Shall I keep it?', 'No, delete the reminder'],
])('after “%s” “%s” is no word about the alarm that was just set', async (says, answer) => {
  const { alarms } = await talk(['Wake me at 7', 'Remind me at 8 of my pill', answer], says);
  expect(alarms).toEqual(['2026-09-30T06:00', '2026-09-30T07:00']);
});

// The counterpart: a reply that only confirms the alarm brings up nothing new, not even with a
// closing offer of help, so “that” is still the alarm.
test.each([
  "Got it! I'll wake you up tomorrow at 7:00 AM. Is there anything else I can help you with?",
  'Alles klar, ich wecke dich um 7 Uhr.',
])('after “%s” “Cancel that” is about the alarm', async (says) => {
  expect((await talk(['Wake me at 7', 'Cancel that'], says)).alarms).toEqual([]);
});

test('who answers an earlier message of the vorl means what that says', async () => {
  const { chat, clock, runtime, send, store, vorl } = await talk(['Any news?', 'Wake me at 7'], 'Sure!');
  clock.advance(1000);
  // The first reply was to “Any news?”, before there was an alarm. The same words without
  // `replyTo` would end it.
  send('Cancel that', { replyTo: chat().find(({ role }) => role === 'vorl')?.id });
  await runtime.lifecycle.idle();
  expect(store.listRoutines(vorl.id)).toHaveLength(1);
});

test('what follows the order for a project is no word about an earlier alarm', async () => {
  const begin = { toolCalls: [{ name: 'start_task', input: { title: 'Hotel', goal: 'Find a hotel' } }] };
  const owner = ['Wake me at 7', 'Find a hotel in Rome for the weekend', 'I meant next weekend'];
  const { alarms, said } = await talk(owner, 'Okay.', [{ text: 'Sure!' }, begin]);
  expect([alarms, said.at(-1)]).toEqual([['2026-09-30T06:00'], 'Okay.']);
});

// One message with two wishes, of which only the news is daily. The later lines repeat its words
// (“every day”, “alarm”, “news”) without asking for anything, so they may neither make the alarm
// repeat nor end it.
test.each(['I get up at 6 every day', 'Alarm went off twice', 'No more news'])(
  'after “Wake me at 7, and send me the news every day” “%s” is no word about the alarm',
  async (asked) => {
    const { alarms, said } = await talk(['Wake me at 7, and send me the news every day', asked], 'Oh!');
    expect([alarms, said.at(-1)]).toEqual([['2026-09-30T06:00'], 'Oh!']);
  },
);

// Here it is unclear which alarm is meant, the order is only quoted, or it is about a single day
// of a daily alarm. The runtime then leaves all as they are, and “Done!” needs the addition
// because it sounds as if something had changed.
test.each([
  [['Wake me at 7', 'Remind me at 5 to call Ana'], 'Cancel the alarm'],
  [['Wake me at 7'], '❝Cancel the alarm❞'],
  [['Remind me at 8 of my pills'], 'Delete all reminders but the pills'],
  [['Wake me every day at 7'], 'No alarm tomorrow'],
  [['Wake me every day at 7'], 'Make it 9 tomorrow'],
  [['Wake me every day at 7', 'How are you?'], 'Move my alarm to 8'],
])('after %j and "%s" the owner reads that the alarms are still set', async (owner, asked) => {
  // The same chat without the last line, in a runtime of its own, gives the alarms to compare
  // with. This works because both clocks start at the same moment.
  const before = await talk(owner, 'Done!');
  const { alarms, said } = await talk([...owner, asked], 'Done!');
  expect(alarms).toEqual(before.alarms);
  expect(said.at(-1)).toMatch(/^Done!\n\nYour earlier alarms are still set\./);
});

test('who stops the alarm that rings keeps the others, whatever the brain does', async () => {
  const kelvo = testRuntime();
  const { brain, clock, runtime, send, store, vorl } = kelvo;
  const say = async (text: string, ...script: ScriptedReply[]) => {
    brain.push(...script, { text: 'Sure!' });
    send(text);
    await runtime.lifecycle.idle();
  };
  await say('Wake me at 7 for my flight');
  const [flight] = store.listRoutines(vorl.id);
  await say('Timer 10 minutes');
  clock.advance(10 * MINUTE_MS);
  // Moving the clock makes the timer due, and `tick` lets it ring. That has to come before “Stop
  // the alarm”, which would otherwise be about an alarm still to come.
  runtime.lifecycle.tick();
  clock.advance(1000);
  // The brain picks the wrong alarm and tries to delete the flight, which must survive it.
  const call = { name: 'update_routine', input: { routine_id: flight?.id ?? '', status: 'deleted' } };
  await say('Stop the alarm', { toolCalls: [call] });
  expect(store.getRoutine(flight?.id ?? '')).toMatchObject({ status: 'active' });

  await say('5 more minutes');
  // “5 more minutes” counts from now, as the timer has already rung. `say` doesn't move the clock,
  // so the time can be compared down to the millisecond.
  const again = new Date(clock.now().getTime() + 5 * MINUTE_MS).toISOString();
  expect(store.listRoutines(vorl.id).map(({ nextRunAt }) => nextRunAt)).toContain(again);
});

test('once the brain has ended an alarm, the last one left is not the one that was meant', async () => {
  const { brain, clock, context, runtime, send, store, vorl } = testRuntime();
  // With the review out of the way the deletion goes through, and no scripted reply is used up by
  // a verdict.
  vi.spyOn(context.reviewer, 'review').mockResolvedValue({ verdict: 'proceed', reason: '' } as never);
  const say = async (text: string, ...script: ScriptedReply[]) => {
    brain.push(...script, { text: 'Sure!' });
    send(text);
    await runtime.lifecycle.idle();
    clock.advance(2 * HOUR_MS);
  };
  await say('Remind me tomorrow at 9 to take my pills');
  const [pills] = store.listRoutines(vorl.id);
  await say('Wake me at 7');
  const call = { name: 'update_routine', input: { routine_id: pills?.id ?? '', status: 'deleted' } };
  // Once the pills are gone, “the reminder” would fit the one alarm left. The runtime has to see
  // that the brain has already done what was asked, or it would end the alarm at 7 too.
  await say('I took my pills, you can stop the reminder', { toolCalls: [call] });
  expect(store.listRoutines(vorl.id).map(({ title }) => title)).toEqual(['⏰ Wake up']);
});

// Straight after the alarm, “Make it 8” moves it. With a recipe in between, 4 may be the number of
// people, so the alarm keeps its time.
test('a mere number may be for the recipe that came since', async () => {
  const { alarms } = await talk(['Wake me at 7', 'Something with beans?', 'Make it 4'], RAMBLE);
  expect(alarms).toEqual(['2026-09-30T06:00']);
});

test.each([
  ['half an hour later', ['2026-09-30T06:30']],
  ['cancel that', []],
])('a small brain that takes "%s" for a new alarm changes nothing about it', async (asked, left) => {
  // The brain passes the owner's words on as the time of a new alarm. The result must be the same
  // as without the call: one alarm moved from 7:00 to 7:30, or none, but not a second one.
  const call = { name: 'set_alarm', input: { label: 'Up', time: asked } };
  const script = [{ text: 'Fine.' }, { toolCalls: [call] }];
  expect((await talk(['Wake me at 7', asked], 'Fine.', script)).alarms).toEqual(left);
});

// The brain sets one of the two. The runtime compares the request with what is set and adds just
// the one at 8, so there are two alarms and not three.
test('of two alarms the one that the brain forgot is set too', async () => {
  const call = { name: 'set_alarm', input: { label: 'Up', time: 'at 7' } };
  const asked = 'Wake me at 7 and remind me at 8 to call Ana';
  const { alarms } = await talk([asked], 'Good night!', [{ toolCalls: [call] }]);
  expect(alarms).toEqual(['2026-09-30T06:00', '2026-09-30T07:00']);
});

test('an alarm that the brain has set isn’t set again, nor one from before a stop', async () => {
  const call = { name: 'set_alarm', input: { label: 'Up', time: 'at 7' } };
  const { alarms, store, vorl, chat } = await talk(['Wake me at 7'], 'Good night!', [{ toolCalls: [call] }]);
  expect(alarms).toHaveLength(1);

  const [asked] = chat();
  // Marks the message as still unanswered, as if the runtime had stopped halfway. The next runtime
  // shares the store and takes the message up again.
  if (asked) store.updateMessage({ ...asked, data: { pending: true } });
  const next = testRuntime({ store });
  next.runtime.services.recover();
  await next.runtime.lifecycle.idle();
  // Proves that the message was really handled a second time. Without this, one alarm could also
  // mean that nothing was recovered.
  expect(next.brain.requests).toHaveLength(1);
  expect(store.listRoutines(vorl.id)).toHaveLength(1);
});

test.each([
  ['Wake me at 7', 'Remind me at 5 to call Ana', ['2026-09-30T06:00', '2026-09-29T16:00']],
  ['Timer 10 minutes for the pasta', 'make it 12', ['2026-09-29T09:12']],
  ['Wake me at 7', 'Cancel that', []],
])(
  'after “%s” “%s” is understood also while a slow brain is still at the first',
  async (first, then, left) => {
    const more = [then];
    // The next line is sent from within the running request. `splice(0)` empties the list, so
    // later requests send nothing more. `kelvo` is declared below, but the handler first runs
    // after that.
    const handler = () => {
      kelvo.clock.advance(1000);
      for (const text of more.splice(0)) kelvo.send(text);
      return { text: 'Sure!' };
    };
    const kelvo = testRuntime({ brain: new ScriptedProvider({ handler }) });
    kelvo.send(first);
    await kelvo.runtime.lifecycle.idle();
    const alarms = kelvo.store.listRoutines(kelvo.vorl.id).map(({ nextRunAt }) => nextRunAt?.slice(0, 16));
    expect(alarms).toEqual(left);
  },
);

test.each([
  'Remember that my sister is called Ana',
  'Pip remember my sister is called Ana. Is it raining?',
  "Don't forget that my sister is called Ana",
])('"%s" is noted', async (asked) => {
  // The reply calls no tool, so the note comes from the runtime, which saw the owner's wish to
  // have it remembered.
  const { store, vorl } = await talk([asked], 'Nice name.');
  expect(store.listNotes(vorl.id)).toMatchObject([{ content: expect.stringContaining('called Ana') }]);
});

// The denial leaves the request open, so “at 5 pm” completes it, also after a mere question about
// an alarm. The brain's transcript has its own reply without the added denial, which it might
// otherwise copy.
test.each(['Remind me to call Ana', 'Is my alarm set?'])(
  '"%s" becomes an alarm with the time that Kelvo then asks for, and the brain repeats no denial',
  async (asked) => {
    const { alarms, brain } = await talk([asked, 'at 5 pm'], 'Sure.');
    expect(alarms).toEqual(['2026-09-29T16:00']);
    expect(JSON.stringify(brain.requests.at(-1)?.transcript)).not.toContain('no alarm');
  },
);

// The first two lines ask for an alarm, so each gets a denial. The third only complains about one,
// and the owner already knows that none is set.
test('that no alarm is set is told once for each, and the brain recalls no denial as its own words', async () => {
  const asked = ['Remind me to eat', 'Remind me to water the plants', 'My alarm is too loud'];
  const { said, brain } = await talk(asked, 'Good idea!');
  const denied = expect.stringMatching(/^Good idea!\n\nI have no alarm set/);
  expect(said).toEqual([denied, denied, 'Good idea!']);
  expect(JSON.stringify(brain.requests.at(-1)?.transcript)).not.toContain('no alarm');
});

test('a small brain finds no time in its chat that it could copy into the next alarm', async () => {
  const { alarms, brain } = await talk(['Wake me at 7', 'Remind me at noon to eat'], 'Sure!');
  expect(alarms).toEqual(['2026-09-30T06:00', '2026-09-29T11:00']);
  // The first alarm rings at 06:00 in UTC. If that stood in the transcript, the brain could pass
  // it on for the one at noon, which is 11:00 in UTC.
  expect(JSON.stringify(brain.requests.at(-1)?.transcript)).not.toContain('T06:00');
});

test.each(['ich habe ', 'at 7 ', 'I have sent '])(
  'a reply of thousands of %j takes no time',
  async (piece) => {
    // CPU time of this thread, so that waiting doesn't count. It comes in microseconds: 3000 after
    // the division is three seconds. A text of about 50,000 characters made of half-matching
    // pieces would take far longer if a pattern kept starting over.
    const start = process.threadCpuUsage();
    await talk(['Wake me soon', 'Tell Bob that noon is fine'], piece.repeat(50_000 / piece.length));
    expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(3000);
  },
);

// The second request finds its alarm already set and adds none, but still gets a notice, or the
// owner would not know that it was heard.
test('who asks twice is woken once, and told twice', async () => {
  const { alarms, chat } = await talk(['Wake me at 7', 'Wake me at 7'], 'Sure!');
  expect(alarms).toEqual(['2026-09-30T06:00']);
  expect(chat().filter(({ kind }) => kind === 'notice')).toHaveLength(2);
});

test('what should be remembered is noted, though more was written while the brain was busy', async () => {
  const { brain, runtime, send, store, vorl } = testRuntime();
  brain.push({ text: 'Hi!' }, { text: 'Sure!' });
  // None of these waits for a reply, so the last two arrive while the brain is at “Hello”. The
  // note quotes the wish together with what came after it, but not the greeting before it.
  for (const text of ['Hello', 'Remember that Ana is allergic to nuts', 'Is it raining?']) send(text);
  await runtime.lifecycle.idle();
  expect(store.listNotes(vorl.id)).toMatchObject([
    {
      content: 'They said on 2026-09-29: "Remember that Ana is allergic to nuts", then: "Is it raining?"',
      source: 'owner',
    },
  ]);
});
