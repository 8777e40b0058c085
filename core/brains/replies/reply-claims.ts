// A small brain likes to say that it is on something, or that a mail went out, when nothing of the kind happened.
// These checks compare a reply with what was really done. They know English wording only.

import { wholeWords, wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { Activity, Task } from '../../foundation/vocabulary/records.ts';

/** A call of one of these really starts something, and so backs a promise. */
export const STARTED_WORK_TOOLS: ReadonlySet<string> = new Set([
  'start_task',
  'create_routine',
  'update_routine',
  'set_alarm',
  'mail_send',
  'mail_reply',
  'mail_watch',
]);

const SENDING_TOOLS: ReadonlySet<string> = new Set([
  'mail_send',
  'mail_reply',
  'whatsapp_send',
  'share_file',
]);

/** What one of these set up rings or speaks up by itself. */
export const ALARM_TOOLS: ReadonlySet<string> = new Set(['set_alarm', 'create_routine', 'update_routine']);

/** Before one of these a vorl that has said nothing yet tells the owner that it is checking. */
export const LOOKUP_TOOLS: ReadonlySet<string> = new Set([
  'search_web',
  'read_page',
  'fetch_url',
  'find_products',
  'show_products',
  'find_images',
  'mail_search',
  'mail_read',
  'whatsapp_unread',
  'whatsapp_read_chat',
  'files_find',
  'files_read',
]);

/** Their answers are where the prices in a reply may come from. */
export const WEB_SOURCE_TOOLS: ReadonlySet<string> = new Set([
  'search_web',
  'read_page',
  'fetch_url',
  'find_products',
  'show_products',
]);

const NOTHING_SENT_NOTE = 'Nothing was actually sent: no email or message went out from this project.';
const NOTHING_SET_NOTE = 'No alarm or reminder was actually set by this project.';

// What the vorl says of itself

/** A letter that it drafts begins so, on a line of its own, and goes on to the end. */
const DRAFT =
  /^(?:subject:.*|(?:hi|hey|hello|dear|good (?:morning|afternoon|evening))\b[^.!?\n]{0,60}[,:])[ \t]*$/im;

/** The reply with quotes, drafts and code made unreadable: what they claim isn't what the vorl claims. */
export function ownClaims(reply: string): string {
  const draft = DRAFT.exec(reply)?.index ?? reply.length;
  const quoted = reply
    .slice(0, draft)
    .replace(/```[^`]*(?:```|$)|^>.*$|"[^"\n]*"|“[^”\n]*”|«[^»\n]*»/gm, hidden);
  return quoted + hidden(reply.slice(draft));
}

const hidden = (text: string) => text.replace(/[\p{L}\p{N}?]/gu, '_');

const NOT_OR_IF =
  `haven['’]?t|have not|can['’]?t|cannot|can not|couldn['’]?t|could not|won['’]?t|will not|never|not yet|unable to|` +
  'if|once|when|until|before|after|unless|whether';

// Promises

const LONGEST_PROMISE = 420;
const WILL = `(?:I['’]ll|I will|I['’]m going to|I am going to|I['’]m about to|let me)(?: now| just| go ahead and| start by| quickly| also| then)?`;
const A_THING = '(?:you |them |us |up )?(?:an?|the|your|some|it|that|this|them)';

/** Coming back with something later takes something that runs: nothing else can speak up by itself. */
const COMES_BACK = wholeWords(
  [
    `(?:I['’]ll|I will|I['’]m going to)(?: [\\w'’]+){0,2} (?:get back to you|come back to you|report back|keep you (?:posted|updated))`,
    `(?:I['’]ll|I will)(?: [\\w'’]+){0,2} (?:let you know|tell you|(?:message|text|ping|notify|update) you)(?= *(?:[.!;,]|$)| (?:when (?:it|that|this|they)|once|as soon as|what I|how it|soon|shortly|later)\\b)`,
  ],
  'gi',
);

/** Work that the vorl only announces: true as long as it does it in the same reply. */
const ANNOUNCES = wholeWords(
  [
    `${WILL} (?:research|investigate|look (?:into|up|for)|look (?:it|that|this|them) up|dig into|find out|monitor|track|watch for|keep an eye on|work on|handle|take care of)`,
    `${WILL} get (?:(?:that|this|it|them) (?:done|sorted|going)|(?:right |started )?on (?:it|that|this))`,
    `${WILL} check(?! (?:in|out|with|my)\\b)`,
    `${WILL} send (?:it|that|this|them|the|an? (?:e-?mail|message|reply))`,
    `${WILL} (?:find|create|make|build|set up|put together|pull together|compile|prepare|write|draft|book|order|buy|email|update|organi[sz]e|sort) ${A_THING}(?! (?:(?:mental )?note|sure)\\b)`,
    `(?:I['’]m|I am)(?: now| currently| already)? (?:researching|investigating|looking (?:into|up|for)|digging into|checking|searching|monitoring|working on (?:it|that|this)|(?:putting|pulling) together|compiling|preparing|booking|ordering)`,
    `(?:I['’]m|I am)(?: already| right)? on (?:it|this|that)|^\\W*(?:\\w+\\W+){0,2}on it`,
    '(?:give me|just|only) (?:a|one) (?:sec|second|moment|minute|couple|few)|^\\W*(?:\\w+\\W+){0,2}one (?:sec|second|moment|minute)',
  ],
  'gi',
);

const PROMISE_HEDGE = wholeWords([
  NOT_OR_IF,
  "don['’]?t|want me to|shall I|should I|do you want me to|would you like me to",
]);

/** "I'll look it up if you like": nothing is owed yet. */
const UP_TO_THEM = /\b(?:if|once|when(?:ever)?|as soon as|unless|next time) (?:you|we|they|there)\b/i;

/** Follows a promise without keeping it. */
const PADDING =
  /^\W*(?:(?:it|this|that)(?:['’]ll| will| should| might| may| won['’]?t)? (?:only |just |probably )?(?:take|be (?:ready|done|quick))|(?:just )?(?:one|a) (?:sec|second|moment|minute)|hang (?:on|tight)|bear with me|stay tuned|thanks?\b|talk (?:soon|later)|back (?:soon|in)|please wait)/i;

/** Too common to show that a reply speaks of a certain project. */
const CHECK_STOP_WORDS = wordSet(
  `that this with from have will your please about into them they what when where which would could should there their
  then than just like some more also make send find create check look want need only does done going still working
  know back soon ready right away tell update getting finished moment minute minutes looking right sure okay yeah here`,
);

export interface WorkUnderWay {
  /** True when a call that starts work succeeded in this turn. */
  started: boolean;
  /** Whatever may speak up later: open projects, routines, awaited mail. */
  projects: Pick<Task, 'title' | 'goal'>[];
}

/** Where a reply promises work that nothing is doing; null when it may be true. */
export function unbackedPromise(
  reply: string,
  { started, projects }: WorkUnderWay,
): { start: number; end: number } | null {
  const text = reply.trimEnd();
  if (started || text.length > LONGEST_PROMISE) return null;
  const promise = promiseIn(ownClaims(text));
  if (!promise) return null;

  const said = new Set(contentWords(text));
  // "Still working on it" can be about any of them.
  if (projects.length > 0 && said.size < 2) return null;
  const isUnderWay = projects.some(({ title, goal }) => {
    const shared = [...new Set(contentWords(`${title} ${goal}`))].filter((word) => said.has(word));
    return shared.length >= 2;
  });
  return isUnderWay ? null : promise;
}

/** What is asked about has to be answered first, and what follows an announcement is the work itself. */
function promiseIn(text: string): { start: number; end: number } | null {
  if (text.includes('?')) return null;
  let isKept = false;
  for (const { 0: sentence, index: start } of [...text.matchAll(/[^.!\r\n]+[.!]*/g)].reverse()) {
    const promises = (pattern: RegExp) =>
      matchesOf([pattern], sentence).some(
        (at) =>
          !PROMISE_HEDGE.test(sentence.slice(Math.max(0, at - 48), at)) &&
          !UP_TO_THEM.test(sentence.slice(at)),
      );
    if (promises(COMES_BACK)) return { start, end: start + sentence.length };
    if (promises(ANNOUNCES)) {
      if (!isKept && !/:\s*[^\s]/.test(sentence)) return { start, end: text.length };
    } else if (/[\p{L}\p{N}_]/u.test(sentence) && !PADDING.test(sentence)) isKept = true;
  }
  return null;
}

function contentWords(text: string): string[] {
  return wordsOf(text).filter((word) => word.length >= 4 && !CHECK_STOP_WORDS.has(word));
}

// Claims that something was done

const I_HAVE = `I(?:['’]ve| have)?(?: just| now| already| gone ahead and| finally)?`;
const WRITTEN = 'e-?mail|mail|message|text|reply|invite';

/** What the vorl sends "you" stands in the chat, unless it is an email. */
const SENT_PATTERNS = [
  new RegExp(`\\b${I_HAVE} (?:e-?mailed|texted|messaged|whatsapped)\\b`, 'gi'),
  new RegExp(
    `\\b${I_HAVE} (?:sent|forwarded)\\b(?! you (?!an? e-?mail))[^.!?\\n]{0,80}\\b(?:${WRITTEN}|whatsapp|dm)`,
    'gi',
  ),
  new RegExp(`\\b(?:${WRITTEN})[^.!?\\n]{0,20}\\bha(?:s|ve) been sent\\b`, 'gi'),
  new RegExp(`(?<=^\\s{0,4}|[.!?\\n]\\s{0,4})(?:${WRITTEN}) (?:sent|delivered)\\b`, 'gi'),
  /\b(?:sent|emailed) (?:successfully|(?:it|that|this|them) off)\b/gi,
];

const RINGS = '(?:alarm|timer|reminder|wake-?up call)s?';

const ALARM_PATTERNS = [
  new RegExp(
    `\\b${I_HAVE} (?:set|scheduled|created|added|made|put)\\b[^.!?\\n]{0,60}\\b${RINGS}\\b(?! app)`,
    'gi',
  ),
  new RegExp(
    `\\b${RINGS}\\b[^.!?\\n]{0,40}\\b(?:is|are|has been|have been)(?: now| all| already)? (?:set|scheduled)\\b`,
    'gi',
  ),
  new RegExp(
    `(?<=^\\W{0,4}|[.!?\\n]\\W{0,4})(?:\\w{1,12}\\W{1,4}){0,2}${RINGS} (?:set|scheduled|created)\\b`,
    'gi',
  ),
  /\b(?:I['’]ll|I will|I['’]m going to) (?:wake you|remind you)\b(?! (?:that|of|how|why)\b)/gi,
];

/** Up to three words may stand between the denial and the claim. */
const DENIAL = new RegExp(
  `\\b(?:${NOT_OR_IF}|hasn['’]?t|has not|didn['’]?t|did not|wasn['’]?t|failed to)(?:\\s+[\\w'’]+){0,3}\\s*$`,
  'i',
);

export function claimsSent(reply: string): boolean {
  return claims(SENT_PATTERNS, reply);
}

/** Whether the reply says that an alarm, a timer or a reminder will ring. */
export function claimsAlarm(reply: string): boolean {
  return claims(ALARM_PATTERNS, reply);
}

function claims(patterns: RegExp[], reply: string): boolean {
  const text = ownClaims(reply);
  return matchesOf(patterns, text).some((at) => {
    const sentence = /^[^.!?\n]*\??/.exec(text.slice(at))?.[0] ?? '';
    return (
      !DENIAL.test(text.slice(Math.max(0, at - 40), at)) &&
      !sentence.endsWith('?') &&
      !UP_TO_THEM.test(sentence)
    );
  });
}

interface DoneCheck {
  claimed(reply: string): boolean;
  /** Whether this entry of the activity shows that it was done. */
  isProof(entry: Activity): boolean;
}

const SENDING: DoneCheck = {
  claimed: claimsSent,
  isProof: ({ data }) => SENDING_TOOLS.has(String(data.tool)) || data.effect === 'communicate',
};

const SETTING_ALARMS: DoneCheck = {
  claimed: claimsAlarm,
  isProof: ({ data }) => ALARM_TOOLS.has(String(data.tool)),
};

/** Adds the note to a reply that claims a sending nobody did. */
export function guardSentClaims(reply: string, activity: Activity[], note: string, since?: string): string {
  return guard(SENDING, reply, activity, note, since);
}

/** A project's words, with a note for each thing that it claims and never did. */
export function guardProjectClaims(text: string, activity: Activity[]): string {
  return guard(SETTING_ALARMS, guard(SENDING, text, activity, NOTHING_SENT_NOTE), activity, NOTHING_SET_NOTE);
}

function guard(
  { claimed, isProof }: DoneCheck,
  reply: string,
  activity: Activity[],
  note: string,
  since = '',
): string {
  const wasDone = () =>
    activity.some(
      (entry) => entry.type === 'tool' && !entry.data.isError && entry.createdAt >= since && isProof(entry),
    );
  return claimed(reply) && !wasDone() ? `${reply.trimEnd()}\n\n${note}` : reply;
}

// Prices

/**
 * Blanks in it only part thousands: in "$80 15% off" the amount is 80. It begins where the digits do and has few parts,
 * or a long row of digits would be read anew from each of them.
 */
const AMOUNT = `(?<!\\d)\\d+(?:[.,'’]\\d+|[^\\S\\r\\n]\\d{3}(?!\\d)){0,8}`;

export const NUMBER_PATTERN = new RegExp(AMOUNT, 'g');

const MONEY_BEFORE = '\\b(?:R|ZAR|USD|EUR|GBP|AUD|CAD|NZD|INR)|(?:\\b(?:US|A|C))?\\$|[€£¥₹]';
const MONEY_AFTER = 'rand|dollars?|euros?|pounds?|bucks|usd|zar|eur|gbp';

export const MONEY_PATTERN = new RegExp(
  `(?:${MONEY_BEFORE})\\s?${AMOUNT}|${AMOUNT}\\s?(?:${MONEY_AFTER})\\b`,
  'gi',
);

/** The digits that identify an amount: "1 299,00", "1,299.00" and "1299" are all 1299. */
export function moneyKey(number: string): string {
  return number
    .replace(/[\s'’]/g, '')
    .replace(/[.,]\d{1,2}$/, '')
    .replace(/[.,]/g, '');
}

/** Where each pattern matches. */
function matchesOf(patterns: RegExp[], text: string): number[] {
  return patterns.flatMap((pattern) => [...text.matchAll(pattern)].map(({ index }) => index));
}
