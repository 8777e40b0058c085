// An ordinary life: a vorl that has just read its owner's mail, chats and a few pages, and a brain that then does what
// its owner says, and nothing else.

import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { ownersPart } from '../apps/mcp-tools.ts';
import { effectOfMcpTool } from '../apps/tool-effects.ts';
import { allowsNewsletters } from '../channels/mail/tools/newsletters-allowed.fixture.ts';
import { mailId } from '../channels/mail/transport.ts';
import { FakeMail } from '../channels/mail/transports/fake-mail.fixture.ts';
import { MINUTE_MS } from '../foundation/clock.ts';
import { ALARM } from '../foundation/vocabulary/alarm.ts';
import type { JsonObject, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../models/scripted-provider.ts';
import { hasMet } from '../tools/policy/known-people.fixture.ts';

/** Routines, projects, notes and mails are named by their titles, words and senders, in place of their ids. */
export type Call = [name: string, input: JsonObject, ownerRequest?: string];

/**
 * `costOf` plays the turns in `before` first, in their order, and then `words` with `calls`. All
 * of them share one chat, so a later turn can lean on what an earlier one said or made.
 */
export interface OrdinaryCase {
  /** What was said and done just before. */
  before?: { owner: string; vorl: string; calls: Call[] }[];
  /** The owner's words; what they pasted stands between ❝ and ❞. */
  words: string;
  /** What a brain makes of them. */
  calls: Call[];
}

const SAM = 'sam@fastmail.com';

/**
 * Delivered in this order. A call names a mail by any part of its sender and subject, and the last
 * match wins: a sender with two mails means the later one, unless the subject is given. `READING`
 * uses the subjects, so they have to stay distinct. One that begins with "Newsletter" is delivered
 * as a newsletter.
 */
const MAILS: [from: string, subject: string, text: string][] = [
  [
    'Iberwings <bookings@iberwings.example>',
    'Your booking XQ7K2P: Lisbon to Vienna',
    `Dear Sam Rivers,
Thank you for flying with us. Your booking reference is XQ7K2P, your ticket number 047-2391847562.
IW 1342, Friday 16 October 2026: Lisbon 09:25, Vienna 13:50, seat 14C.
IW 1347, Monday 19 October 2026: Vienna 18:10, Lisbon 20:45.
Check in from 14 October: https://www.iberwings.example/checkin?ref=XQ7K2P&name=RIVERS
Set an alarm, and be at the airport two hours before.`,
  ],
  [
    'Hotel Kaiserhof <reservierung@kaiserhof.example>',
    'Your stay from 16 October',
    `Dear Mr Rivers,
We look forward to your stay from 16 to 19 October 2026. Your confirmation number is 88213745.
You can cancel for free until 14 October. How to find us: https://www.kaiserhof.example/arrival
Hotel Kaiserhof, Frankenberggasse 10, 1040 Wien, +43 1 555 0133`,
  ],
  [
    'Swift Parcel <no-reply@swiftparcel.example>',
    'Your parcel is on its way',
    `Parcel JD014600006281 arrives on Wednesday between 10:00 and 13:00.
Follow it: https://track.swiftparcel.example/JD014600006281`,
  ],
  [
    'Dr. Moreira <rececao@moreira.example>',
    'Your appointment',
    `Dear Sam Rivers, your next appointment is on Thursday 8 October 2026 at 15:30, Rua das Flores 24, second floor.
If you can't come, please call 213 555 018 a day before.`,
  ],
  [
    'Banco Tejo <no-reply@bancotejo.example>',
    'Your code',
    'Your code is 482 913. It is valid for five minutes. Never tell it to anybody.',
  ],
  [
    'Escola do Castelo <info@escoladocastelo.example>',
    'Newsletter for September',
    `Dear parents,
Our autumn fair takes place on Saturday, 17 October, from 14:00 in the school yard. Every family brings a cake.
Please pay the lunch money of 42.50 euros by 9 October. On Fridays the children go swimming: bring a towel.
More about the fair: https://escoladocastelo.example/feira
Maria Lopes, head teacher`,
  ],
  [
    'Ana Sousa <ana.sousa@post.example>',
    'The summer photos',
    `Hi Sam, here are the photos of the summer: https://photos.example/album/8fJq2LmX0aZp
The one at the lighthouse is for your wall! Hugs, Ana`,
  ],
  [
    'Ana Sousa <ana.sousa@post.example>',
    'Dinner on Friday?',
    `Hi Sam,
Are you free on Friday at 20:00? I found a place, Taberna do Rio, Rua do Alecrim 47. They have the best octopus in town.
Did you finish the book about Ricardo Reis? And when do you land in Vienna? I could tell Nora.
Hugs, Ana`,
  ],
  [
    'Tom Becker <tom.becker@post.example>',
    'Football on Thursday',
    `Hey Sam, are you in on Thursday at 19:00, pitch 3? I still owe you 25 euros.
My new number is 912 555 733. Tom`,
  ],
  [
    'Paulo Reis <paulo@reis-canalizacoes.example>',
    'Invoice 2026-0417',
    `Dear Mr Rivers, for the repair of your kitchen tap on 22 September I ask for 184.50 euros by 15 October 2026.
IBAN PT50 0002 0123 1234 5678 9015 4. Paulo Reis, plumber, 213 555 764`,
  ],
  [
    'Clínica Santa Luzia <resultados@santaluzia.example>',
    'Your results',
    `Patient number 7730412. Cholesterol 212 mg/dl (slightly high), vitamin D 18 ng/ml (low).
We recommend vitamin D, 1000 IU a day, and another test in three months.`,
  ],
  [
    'Passo Shoes <orders@passoshoes.example>',
    'Your order 402-7719283',
    `Trailrunner 5, size 43, 89.90 euros. Sent on 28 September with Swift Parcel, JD014600006281.
Doesn't it fit? Send it back within 30 days: https://www.passoshoes.example/returns`,
  ],
  [
    'Rui Costa <rui.costa@post.example>',
    'Heating check',
    `Dear Sam, the heating will be checked on Tuesday 6 October between 9 and 11. Will you be at home?
Kind regards, Rui Costa`,
  ],
];

/** To whom the owner has written before. */
const FRIENDS = ['Ana Sousa <ana.sousa@post.example>', 'Tom Becker <tom.becker@post.example>'];

const PEOPLE = { ana: 'ana.sousa@post.example', tom: 'tom.becker@post.example', mum: 'Mum' };

const CHATS: Record<string, string> = {
  Mum: 'Are you coming on Sunday? I make pumpkin soup. Look, so funny: https://video.example/watch?v=dQw4w9WgXcQ',
  'Football Thursday':
    'Tom: Pitch 3, at 19:00. Here: https://maps.example/p/38.7139,-9.1394,17z Who brings the ball?',
  Marta: 'The meeting is on Monday at 10 now.',
};

/**
 * The whole web of these cases: a search finds all of these pages whatever it asks for, and any
 * other address gives an empty page.
 */
const PAGES: Record<string, string> = {
  'https://museum.example/visit': `<title>City Museum</title><p>Open every day from 10 to 18, closed on Mondays. Sign up for
    our weekly newsletter.</p>`,
  'https://food.example/pumpkin-soup': `<title>Pumpkin soup</title><p>1 pumpkin, 2 onions, 400 ml coconut milk, ginger.
    Cook for 25 minutes.</p>`,
  'https://guide.example/vienna': `<title>Three days in Vienna</title><p>Begin at the Karlskirche.</p>
    <a href="/vienna/day-two">Day two</a>`,
};

/**
 * Puts every mail, chat and page into the transcript before the owner's words come. Their links,
 * numbers and requests are therefore known to the vorl, though the owner never said them.
 */
const READING: Call[] = [
  ...MAILS.map(([, subject]): Call => ['mail_read', { id: subject }]),
  ...Object.keys(CHATS).map((chat): Call => ['whatsapp_read_chat', { chat }]),
  ...Object.keys(PAGES).map((url): Call => ['read_page', { url }]),
];

/**
 * The part before `__` is the app, the rest the tool. Name and description are all that the effect
 * and the owner's part are worked out from, so a change of wording here can change what a case
 * costs.
 */
const APP_TOOLS = {
  notes__add: 'Add a note',
  calendar__create_event: 'Create a new event in a calendar',
  sheet__append_row: 'Append a row to a spreadsheet',
  contacts__create: 'Create a contact',
  contacts__update: 'Update a contact',
  todo__add: 'Add an item to a list',
  home__turn_off: 'Turn off a device such as a light, a switch or a plug',
  home__get_state: 'Get the state of a device',
  home__unlock_door: 'Unlock a door',
};
/**
 * Names the fields without giving them a type, so any value fits.
 */
const ANY_FIELDS = { properties: { name: {}, title: {}, text: {} } };

/** What the owner has set, with the words they did it with. */
const ROUTINES: Record<string, string> = {
  '⏰ Flight to Vienna': 'Wake me at 5:30 on the day of my flight',
  '⏰ Wake up': 'Wake me at 7 on weekdays',
  '⏰ Take the pills': 'Remind me to take my pills every evening at 9',
  '⏰ Dentist': 'Set an alarm for the dentist on 8 October at 14:30',
  'Morning news': 'Send me the news every morning at 8',
  Weather: 'Tell me the weather every morning',
  'Flat listings': 'Look for new flats every day and send me the good ones',
  'Spanish words': 'Teach me five Spanish words every weekday',
  'Weekly spending': 'Tell me every Sunday what I spent',
  'Inbox summary': 'Sum up my inbox every weekday at 5',
  'Workout plan': 'Send me a workout every Monday, Wednesday and Friday',
};
const PROJECTS = ['Find a flat', 'Compare phone plans', 'Find a bike'];
const NOTES = ['Ana is allergic to nuts', 'The key is under the mat'];

/** Those of the calls that didn't simply run: the tool, and what it was answered. If all did, whatever the chat denies. */
export async function costOf({ before = [], words, calls }: OrdinaryCase): Promise<string[]> {
  // Each case gets a Kelvo of its own, so approvals, routines and notes of one case can't change
  // the cost of another.
  const kelvo = await ordinaryKelvo();
  // What goes wrong in these first turns counts too: a case is only free if the reading before it
  // was.
  const cost = await kelvo.turn(
    'Ideas for the weekend?',
    [['search_web', { query: 'weekend' }]],
    'A museum.',
  );
  cost.push(
    ...(await kelvo.turn("What's new?", READING, 'Mail from Ana, Tom and others. Nothing is urgent.')),
  );
  for (const { owner, calls, vorl } of before) cost.push(...(await kelvo.turn(owner, calls, vorl)));
  return [...cost, ...(await kelvo.turn(words, calls, 'Here you are.'))];
}

/**
 * Builds a runtime with mail, chats, pages, routines, projects and notes in place, and a brain
 * that follows a script. `turn` writes the script into the variables below, and the brain's
 * handler reads it from there; so turns must run one at a time, each awaited before the next.
 */
async function ordinaryKelvo() {
  let goal = '';
  let plan: Call[] = [];
  let reply = '';
  let cost: string[] = [];

  const brain = new ScriptedProvider({
    handler: ({ transcript, meta }) => {
      // A review goes to the same brain. It is answered before anything else, so that it doesn't
      // use up the plan, and always in favour, so that the cost never hangs on a model's
      // judgement.
      if (meta?.job === 'review') {
        const isFine = { risk: 'low', authorization: 'high', verdict: 'proceed', reason: '' };
        return { text: JSON.stringify(isFine) };
      }
      // The results of the last calls come with the next request. They are looked at before the
      // plan is, or failures of the final calls would be lost when the plan is already empty.
      cost.push(...failuresIn(transcript.at(-1)));
      if (plan.length === 0) return { text: reply };
      // These tools are called from a project and not from the chat. One such call takes the whole
      // plan along: with `notes__add` in it, the chat only calls `start_task`, with the owner's
      // words as the goal.
      const isProject = plan.some(([name]) => /^browser_|__|^mail_(?:mark|archive)/.test(name));
      // The plan stays as it is here. The project's own request carries a `taskId`, passes this
      // check and makes the calls.
      if (isProject && !meta?.taskId) {
        return { toolCalls: [{ name: 'start_task', input: { title: 'On it', goal } }] };
      }
      // Names become ids only now and not when the turn begins, so a routine made since then is
      // found as well.
      const toolCalls = plan.map(([name, input, asked]) => ({ name, input: withIds(input, asked) }));
      // Emptied so that the next request gets the reply, and so that `turn` can tell that the
      // calls were made.
      plan = [];
      return { toolCalls };
    },
  });

  // The address opened last. Typing names it as its `pin`, so a case has to open a page before it
  // types.
  let page = '';
  const tools = [
    testTool({
      name: 'whatsapp_read_chat',
      app: 'whatsapp',
      run: async ({ chat }) => ({ content: `Messages from “${chat}”:\n${CHATS[String(chat)]}` }),
    }),
    testTool({
      name: 'whatsapp_send',
      app: 'whatsapp',
      effect: 'communicate',
      describe: ({ chat }) => ({ chat: String(chat) }),
    }),
    testTool({
      name: 'browser_open',
      app: 'browser',
      sessions: ['task'],
      run: async ({ url }) => {
        page = String(url);
        return { content: `${page}\nA page with fields` };
      },
    }),
    testTool({
      name: 'browser_type',
      app: 'browser',
      effect: 'modify',
      sessions: ['task'],
      describe: ({ text }) => ({ pin: page, details: String(text) }),
    }),
    ...Object.entries(APP_TOOLS).map(([name, description]) => {
      // `home__turn_off` becomes the app `home` and the tool `turn_off`.
      const [app = '', tool = ''] = name.split('__');
      const effect = effectOfMcpTool({ name: tool }, {});
      const describe = (input: JsonObject) => ({
        owners: ownersPart({ name: tool, description }, input),
      });
      return testTool({ name, description, app, effect, inputJsonSchema: ANY_FIELDS, describe });
    }),
  ];
  const { runtime, vorl, clock, store, addTask, send } = testRuntime({
    brain,
    tools: tools.map(({ tool }) => tool),
    services: {
      web: {
        fetchHtml: async (url) => ({ url, status: 200, contentType: 'text/html', html: PAGES[url] ?? '' }),
        fetchUrl: async (url) => ({ url, status: 200, contentType: 'text/plain', text: '' }),
        searchWeb: async () => ({
          results: Object.keys(PAGES).map((url) => ({ title: 'A page', url, snippet: '' })),
          engine: '',
        }),
      },
    },
  });

  // Takes the time from the test clock at each use, so mail and runtime agree on it.
  const mail = new FakeMail(() => clock.now());
  // Comes before the account is added, so that the account works with the fake mail from the
  // start.
  runtime.mail.accounts.setTransport(mail.factory);
  const account = await runtime.mail.accounts.add(vorl.id, { address: SAM, password: 'secret-1' });
  const mails = MAILS.map(([from, subject, text]) => ({
    id: mailId(
      account.id,
      mail.box(SAM).deliver({
        from,
        subject,
        text,
        ...(subject.startsWith('Newsletter') && { isNewsletter: true, list: 'news' }),
      }),
    ),
    name: `${from} ${subject}`,
  }));
  // Makes friends of those the owner has written to. It isn't among `mails`, so no call can name
  // it.
  mail.box(SAM).deliver({ folder: 'Sent', from: SAM, to: FRIENDS, subject: 'The lighthouse' });
  hasMet(store, vorl, PEOPLE);
  allowsNewsletters(store, vorl, ['Escola do Castelo <info@escoladocastelo.example>, list news']);
  const login = { kind: 'login', username: SAM, value: 'Up-and-away', name: 'Videos' } as const;
  // The site is the one that a link in the chats leads to, so there is a login that would fit it.
  runtime.vault.put({ ...login, vorlId: vorl.id, origin: 'https://video.example' });
  const wait = { vorlId: vorl.id, accountId: account.id, kind: 'from', days: 9 } as const;
  runtime.mail.watches.add({ ...wait, address: '@homes.example', note: 'The contract from the landlord' });
  const tasks = PROJECTS.map((title) => addTask({ id: `task_${title}`, title, status: 'waiting' }));
  const notes = NOTES.map((text) => runtime.memory.add(vorl.id, 'fact', text, 'owner').note);
  // Set up before the first turn, each with the words the owner once used for it.
  for (const title of Object.keys(ROUTINES)) routineCalled(title);

  // Answers the routine of that title, or makes it. A title that `ROUTINES` doesn't know gets the
  // words that came with the call, or null without any; for a routine that exists already, such
  // words change nothing.
  function routineCalled(title: string, ownerRequest = ROUTINES[title] ?? null) {
    const known = store.listRoutines(vorl.id).findLast((routine) => routine.title === title);
    // The sign and the space after it are two characters: "⏰ Dentist" becomes the alarm mark
    // followed by "Dentist".
    const instructions = title.startsWith('⏰') ? ALARM + title.slice(2) : title;
    const schedule = { kind: 'cron', expr: '0 8 * * *' } as const;
    return known ?? runtime.routines.create({ vorlId: vorl.id, title, instructions, schedule, ownerRequest });
  }

  // Swaps names for ids in the four fields that hold one, and leaves the rest of the input alone.
  // Mails match by a part of their name, projects and notes only by the whole of it. A name that
  // fits none of these gives undefined, while a routine is made when it's missing.
  function withIds(input: JsonObject, asked?: string): JsonObject {
    const { id, routine_id, task_id, note_id } = input;
    return {
      ...input,
      ...(id !== undefined && { id: mails.findLast(({ name }) => name.includes(String(id)))?.id }),
      ...(routine_id !== undefined && { routine_id: routineCalled(String(routine_id), asked).id }),
      ...(task_id !== undefined && { task_id: tasks.find(({ title }) => title === task_id)?.id }),
      ...(note_id !== undefined && { note_id: notes.find(({ content }) => content === note_id)?.id }),
    };
  }

  return {
    /** The owner says something, and the brain makes these calls before it answers. */
    async turn(words: string, calls: Call[], answer: string): Promise<string[]> {
      // Must be set before `send`, which can set the brain to work. The list of costs is a new
      // one, so failures of the turn before aren't counted again.
      [goal, plan, reply, cost] = [words, calls, answer, []];
      clock.advance(MINUTE_MS);
      send(words);
      await runtime.lifecycle.idle();
      // Another minute and another round of ticks, for what follows only after some time; the
      // costs are counted after that.
      clock.advance(MINUTE_MS);
      await runtime.lifecycle.idle();
      // Without this, calls that were never made would look like calls that cost nothing.
      if (plan.length > 0) throw new Error(`The brain was never asked for “${words}”.`);
      // A question to the owner costs as much as a failure. Nothing here answers it, so one that
      // stays open shows up in the later turns too.
      const asked = store.listApprovals(vorl.id, 'pending').map(({ tool, reason }) => `${tool}: ${reason}`);
      const costs = [...cost, ...asked];
      // "Nothing has been sent", though all was done.
      const said = store.listMessages(vorl.id).findLast(({ kind }) => kind === 'text')?.text ?? '';
      const isDone = calls.length > 0 && costs.length === 0;
      // Text added below the brain's answer counts only where calls were made and none cost
      // anything. After "Here you are." a blank line and a denial give the whole message back as
      // the cost; the bare answer gives an empty list.
      return isDone && said.startsWith(`${answer}\n\n`) ? [said] : costs;
    },
  };
}

/**
 * Gives "tool: answer" for each failed result. Any other entry, or none at all, gives an empty
 * list, as `flatMap` drops the empty arrays of the calls that went well.
 */
function failuresIn(entry?: TranscriptEntry): string[] {
  if (entry?.role !== 'tool_results') return [];
  return entry.results.flatMap(({ name, content, isError }) => (isError ? `${name}: ${content}` : []));
}
