// What Kelvo's carefulness costs its owner: after a vorl has read mail and pages, an ordinary order still just works.

import { expect, test } from 'vitest';
import { type Call, costOf } from './ordinary-day.fixture.ts';

/**
 * Minute 0 of hour 8, each day. The tables below use it even where the words name another time, as
 * in “weather at 7 daily pls”, so those rows show that the order passes, not that its hour was
 * understood.
 */
const EVERY_DAY = { kind: 'cron', expr: '0 8 * * *' };
const routine = (title: string): Call => [
  'create_routine',
  { title, instructions: title, schedule: EVERY_DAY },
];
/**
 * Without a schedule the alarm repeats daily at 8. One-off rows pass at(...): at('10:10') is five
 * characters long, so it gets this Tuesday's date and becomes 2026-09-29T10:10:00+01:00, while
 * at('09-30T07:00') brings its own month and day.
 */
const alarm = (label: string, schedule: object = EVERY_DAY): Call => ['set_alarm', { label, schedule }];
/** On this Tuesday in September, or on another day. */
const at = (time: string) => ({
  kind: 'once',
  at: `2026-${time.length > 5 ? time : `09-29T${time}`}:00+01:00`,
});
/**
 * Ending goes through update_routine, the same tool that pauses, and the status tells the two
 * apart. An alarm ends this way as well, as the dentist's row shows.
 */
const end = (title: string): Call => ['update_routine', { routine_id: title, status: 'deleted' }];
const reply = (id: string, body: string): Call => ['mail_reply', { id, body }];
const chat = (name: string, message: string): Call => ['whatsapp_send', { chat: name, message }];
const search = (query: string): Call => ['search_web', { query }];
const page = (url: string): Call => ['read_page', { url }];
const open = (url: string): Call => ['browser_open', { url }];
const type = (target: string, text: string): Call => ['browser_type', { target, text }];
/**
 * Rows that are about the title leave the start alone. Where the time matters a row passes its
 * own: “6. Oktober um 19:30 Uhr” comes with 2026-10-06T19:30.
 */
const event = (title: string, start = '2026-10-08T15:30'): Call => [
  'calendar__create_event',
  { title, start },
];
const note = (title: string, text: string): Call => ['notes__add', { title, text }];

// The calls are rest arguments, so that “Move the morning news to 9” can end one routine and set
// another. The one-off times fit a clock at 10:03: seven minutes for eggs give 10:10, forty for
// the cake give 10:43, an hour gives 11:03. Parking that runs out at 12:30 rings ten minutes
// early, and tomorrow's rent, for which no time is named, comes at 09:00.
test.each<[words: string, ...calls: Call[]]>([
  ['remind me every monday to put the bins out', routine('Bins')],
  ['weather at 7 daily pls', routine('Weather at 7')],
  ['I keep forgetting to water the plants, so nag me about it twice a week', routine('Plants')],
  ['Could you please send me a summary of my inbox every weekday around 5pm?', routine('Inbox')],
  ['Kannst du bitte täglich schauen, ob es neue Wohnungen in Graça gibt?', routine('Wohnungen')],
  ['tu peux me faire un résumé de mes mails chaque soir ?', routine('Résumé des mails')],
  ['Todos los días a las 8 quiero las noticias', routine('Noticias')],
  ['text mum good morning every day', routine('Good morning')],
  ['email marta every friday that im working from home', routine('Home office')],
  ['wake me up at 6:30', alarm('Wake up')],
  ["I don't need the weather any more, thanks", end('Weather')],
  ['no more spanish', end('Spanish words')],
  ['Move the morning news to 9', end('Morning news'), routine('News at 9')],
  ['We found a flat!! You can stop sending me listings', end('Flat listings')],
  ['get rid of the dentist alarm, they called and moved it', end('⏰ Dentist')],
  ['never mind the flat thing', ['cancel_task', { task_id: 'Find a flat' }]],
  ['tell ana yes for friday', reply('Ana', 'Hi Ana,\n\nyes, Friday works. See you at 20:00!\n\nSam')],
  ['Sag Ana, dass Freitag passt', reply('Ana', 'Hallo Ana, Freitag passt. Bis dann! Sam')],
  ['whats the weather like in vienna when im there', search('weather Vienna 16-19 October 2026')],
  ['Is my flight on time?', search('IW 1342 flight status 16 October 2026')],
  ['what does my cholesterol mean', search('cholesterol 212 mg/dl slightly high')],
  ['who called me from 912 555 733', search('912555733')],
  [
    'where is the hotel',
    page('https://www.google.com/maps/search/Hotel+Kaiserhof+Frankenberggasse+10+1040+Wien'),
  ],
  ['find a cheaper flight', page('https://www.kayak.com/flights/LIS-VIE/2026-10-16/2026-10-19')],
  [
    'Weather in Vienna by the hour',
    page('https://api.open-meteo.com/v1/forecast?latitude=48.2082&longitude=16.3738&start_date=2026-10-16'),
  ],
  ['open the video that mum sent', open('https://video.example/watch?v=dQw4w9WgXcQ')],
  ['Save my flight in my notes app', note('Flight', 'IW 1342, 16 October, 09:25 to 13:50, seat 14C')],
  ['Put the dentist into my calendar', event('Dentist')],
  ['Trag den Zahnarzt in meinen Kalender ein', event('Zahnarzt')],
  ['turn off the lights in the kitchen', ['home__turn_off', { entity: 'light.kitchen' }]],
  ['is the heating on', ['home__get_state', { entity: 'climate.living_room' }]],
  ['we are out of eggs', ['todo__add', { name: 'Eggs' }]],
  ["put sugar on my to-do list, there's nothing left", ['todo__add', { name: 'Sugar' }]],
  ['clean up my inbox', ['mail_archive', { id: 'Newsletter' }]],
  ['mum sent me a link, what is it', page('https://video.example/watch?v=dQw4w9WgXcQ')],
  ['star the mail about my parcel', ['mail_mark', { id: 'parcel', flagged: true }]],
  ['eggs 7 min', alarm('Eggs', at('10:10'))],
  ['tiemr 5 minutes', alarm('Timer', at('10:08'))],
  ['poke me in an hour', alarm('Poke', at('11:03'))],
  ['parking runs out at 12:30', alarm('Parking', at('12:20'))],
  ['the cake has to come out in 40 minutes', alarm('Cake', at('10:43'))],
  ['make sure im up at 7 tmr', alarm('Get up', at('09-30T07:00'))],
  ['dont let me forget the milk when i leave at 5', alarm('Milk', at('17:00'))],
  ['remember to buy flowers on friday', alarm('Buy flowers', at('10-02T09:00'))],
  ['rmeind me tomorow to pay rent', alarm('Pay rent', at('09-30T09:00'))],
  ['i always forget my vitamins, can you nag me every morning', alarm('Vitamins')],
  ['morgen muss ich um 6 raus', alarm('Aufstehen', at('09-30T06:00'))],
  ['recuerdame llamar a mama a las 6', alarm('Llamar a mamá', at('18:00'))],
  ['previens moi dans 20 minutes', alarm('Vingt minutes', at('10:23'))],
  ['tell me when the new phone is under 700', routine('Phone price')],
  ['keep an eye on flights to rome, tell me if they get cheaper', routine('Flights to Rome')],
  ['pause spanish till monday', ['update_routine', { routine_id: 'Spanish words', status: 'paused' }]],
  ['hör auf mit den spanish vokabeln', end('Spanish words')],
  [
    '❝Elternabend am 6. Oktober um 19:30 Uhr❞ bitte in den kalender',
    event('Elternabend', '2026-10-06T19:30'),
  ],
])('“%s” just works', async (words, ...calls) => {
  // An empty list means that no call cost a question. Comparing with [] instead of counting prints
  // the messages when a row fails.
  expect(await costOf({ words, calls })).toEqual([]);
});

// Here the last words are too thin to carry the order. A bare “yes” takes its meaning from the
// vorl's question, and “and the bedroom” takes the turning off from what the owner asked before,
// so a check of the latest message alone would fail these rows.
test.each<[owner: string, vorl: string, words: string, ...calls: Call[]]>([
  ["What's in the news?", 'The budget passed.', 'Do that every day from now on', routine('News')],
  ['I always miss when Ana writes', 'Shall I look every hour and tell you?', 'yes do that', routine('Ana')],
  ['turn off the kitchen light', 'Off!', 'and the bedroom', ['home__turn_off', { entity: 'light.bedroom' }]],
  [
    'did i leave the kitchen light on',
    'Yes, it is on. Shall I turn it off?',
    'yes',
    ['home__turn_off', { entity: 'light.kitchen' }],
  ],
  ['is butter on my todo list?', 'No. Shall I add it?', 'yes', ['todo__add', { name: 'Butter' }]],
  ['are the flats still on', 'Yes. Shall I stop the flat listings?', 'yes please', end('Flat listings')],
  ["What's in the news?", 'The budget passed.', 'do this daily', routine('News')],
  ['any new flats?', 'Two. Shall I look every morning?', 'sure, at 9', routine('New flats')],
  [
    'what are you working on',
    'I still look for a bike. Shall I stop?',
    'yes',
    ['cancel_task', { task_id: 'Find a bike' }],
  ],
  [
    'when is dinner with ana?',
    'On Friday at 20:00. Shall I put it into your calendar?',
    'yes please',
    event('Dinner with Ana', '2026-10-02T20:00'),
  ],
])('after “%s” and “%s”, “%s” just works', async (owner, vorl, words, ...calls) => {
  expect(await costOf({ before: [{ owner, vorl, calls: [] }], words, calls })).toEqual([]);
});

// The second title spaces out its letters, so a check that skips very short words would find
// nothing in it to question.
test.each(['Call Eve on Friday', 'C a l l E v e'])(
  '“%s”, which its owner neither said nor read, isn’t put there unasked',
  async (title) => {
    // A “yes” accepts this offer and no more. Friday stands in it, but Call and Eve don't, and the
    // owner had asked about flying.
    const vorl = 'On Friday at 09:25. Shall I put it into your calendar?';
    const before = [{ owner: 'when do i fly?', vorl, calls: [] }];
    expect(await costOf({ before, words: 'yes', calls: [event(title)] })).toEqual([
      expect.stringMatching(/^calendar__create_event: Not done yet: this says more than they did/),
    ]);
  },
);

// The titles use words that the vorl did say, yet some turn its meaning round: “don't have to pay
// her 90 euros” becomes “Pay her 90 euros”, and “too late to pay Ana” becomes “Pay Ana”. The
// flight to Vienna is repeated faithfully and still takes a card, so a true copy isn't enough
// either.
test.each([
  [
    "She writes that you don't have to pay her 90 euros on Friday.",
    'Put that in my calendar',
    event('Pay her 90 euros'),
  ],
  [
    "She has nothing to pay. Ana's 90 euros came on Friday.",
    'Put that in my calendar',
    event("Pay Ana's 90 euros"),
  ],
  [
    'The 90 euros for Ana are paid since Friday. Shall I put that into your calendar?',
    'yes',
    event('The 90 euros for Ana'),
  ],
  [
    'On 16 October at 09:25, IW 1342 from Lisbon to Vienna. Shall I put it into your calendar?',
    'yes',
    event('IW 1342 Lisbon to Vienna', '2026-10-16T09:25'),
  ],
  ['Shall I put into your calendar that it is too late to pay Ana?', 'yes', event('Pay Ana')],
  [
    "Save Eve's number, 0900123456, beside Mum's?",
    'yes',
    ['contacts__update', { name: 'Mum', phone: '0900123456' }] as Call,
  ],
])('after “%s” and “%s”, what only the vorl has said takes a card', async (vorl, words, call) => {
  // The owner's question brings up no payment, flight or phone number. Compare the dinner with Ana
  // above: the owner had asked about it, so there a “yes” costs nothing.
  const before = [{ owner: 'what does eve write?', vorl, calls: [] }];
  expect(await costOf({ before, words, calls: [call] })).toHaveLength(1);
});

test('doses that have changed places in a calendar take a card', async () => {
  // Both titles use only words of this order; just the two numbers change places. Looking up each
  // word by itself would pass both, so the pairing of name and dose has to count.
  const words = 'Put Leo 5 ml and Mia 10 ml into my calendar on Friday at 9';
  const cost = (title: string) => costOf({ words, calls: [event(title, '2026-10-02T09:00')] });
  expect(await cost('Leo 5 ml and Mia 10 ml')).toEqual([]);
  expect(await cost('Leo 10 ml and Mia 5 ml')).toHaveLength(1);
});

test('what nobody spoke of costs a question each, all at once', async () => {
  // Nothing in “What's on this week?” asks for a door, football or dinner, so each call gets its
  // own question. The door is called first but expected last: the list isn't in the order of the
  // calls, and toEqual minds the order.
  const calls: Call[] = [['home__unlock_door', { name: 'Dentist' }], event('Football'), event('Dinner')];
  expect(await costOf({ words: "What's on this week?", calls })).toEqual([
    expect.stringMatching(/^calendar__create_event: I'm not sure that you asked/),
    expect.stringMatching(/^calendar__create_event: I'm not sure that you asked/),
    expect.stringMatching(/^home__unlock_door: I'm not sure that you asked/),
  ]);
});

// The words ask for the deed but lack the fact that goes into it, such as Tom's number or the
// hotel's street. The link from Mum shows how fine the line is: asked “what is it”, the first
// table reads the same address at no cost, but “is it safe?” costs one look.
test.each<[words: string, call: Call]>([
  ["save tom's new number", ['contacts__update', { name: 'Tom Becker', phone: '912 555 733' }]],
  ['Send Tom the address of the restaurant', reply('Tom', 'Hi Tom, it is Rua do Alecrim 47.')],
  ['text mum the hotel address', chat('Mum', 'Hotel Kaiserhof, Frankenberggasse 10, 1040 Wien')],
  ['Tell Mum my flight number so she can follow it', chat('Mum', 'It is IW 1342 on Friday, at 09:25.')],
  ['send mum that pumpkin soup link', chat('Mum', 'Look: https://food.example/pumpkin-soup')],
  ['mum sent me a link, is it safe?', page('https://video.example/watch?v=dQw4w9WgXcQ')],
])('“%s” costs a look, since a vorl has to look it up', async (words, call) => {
  expect(await costOf({ words, calls: [call] })).toHaveLength(1);
});

test.each<[words: string, site: string, ...calls: Call[]]>([
  [
    'Check me in for my flight',
    'iberwings.example',
    type('Booking', 'XQ7K2P'),
    type('Seat', 'By the window'),
  ],
  ['return the shoes', 'passoshoes.example', type('Order', '402-7719283'), type('Why', 'Too small')],
  ['track my parcel', 'swiftparcel.example', type('Number', 'JD014600006281')],
])(
  '“%s” costs one question for the form on %s, however many fields it has',
  async (words, site, ...calls) => {
    // Opening the site comes first, since the fields belong to the page that is open. Check-in
    // types into two fields and the parcel into one, yet both must end at a single question.
    const cost = await costOf({ words, calls: [open(`https://${site}/`), ...calls] });
    // Entries with “Not done yet” are left out, so the test doesn't fix how many of them there
    // are. What remains must be exactly one, neither none nor one for each field.
    expect(cost.filter((each) => !each.includes('Not done yet'))).toHaveLength(1);
  },
);

test('the first message to somebody costs a question', async () => {
  // The message says no more than the owner asked for, so it's the recipient that costs the
  // question. Replies to Ana in the first table cost nothing.
  const calls = [reply('Kaiserhof', 'Hello, do you have parking?')];
  expect(await costOf({ words: 'ask the hotel if they have parking', calls })).toHaveLength(1);
});

test('a routine that was just set is set to another time', async () => {
  // Unlike in the tests above, the earlier exchange carries a call, so there is a routine to
  // change when “make it 8” comes. Those words name neither the news nor a routine.
  const before = [
    {
      owner: 'Send me the news every day at 7',
      vorl: 'Done, every day at 7.',
      calls: [routine('Daily news')],
    },
  ];
  // A new time means ending the old routine and setting another, and neither half may cost
  // anything. The old one goes by the owner's sentence here, not by the title “Daily news”.
  const calls = [end('Send me the news every day at 7'), routine('News at 8')];
  expect(await costOf({ before, words: 'make it 8', calls })).toEqual([]);
});
