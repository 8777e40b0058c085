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

export const NOTHING_SENT_NOTE = 'Nothing was actually sent: no email or message went out from this project.';

// Promises

const LONGEST_PROMISE = 420;
const WILL = `I['’]ll|I will|I['’]m going to|I am going to|I['’]m about to|let me`;
const DO =
  'create|make|build|set up|put together|pull together|compile|prepare|write|draft|find|research|look into|look up|' +
  'look for|dig into|check|monitor|watch|track|book|order|buy|send|post|update|organi[sz]e|sort|work on|handle|' +
  'take care of|get (?:that|this|it|them) (?:done|sorted|going)';
const TELL =
  'let you know|tell you|ping you|message you|text you|notify you|update you|get back to you|come back to you|' +
  'report back|send you|share (?:it|that|the \\w+) with you';
const DOING =
  'creating|making|building|setting up|putting together|pulling together|compiling|preparing|writing|drafting|finding|' +
  'researching|looking into|looking up|looking for|digging into|checking|monitoring|booking|ordering|updating|' +
  'organi[sz]ing|sorting|working';

const PROMISE_PATTERNS = [
  `(?:${WILL})(?: now| just| go ahead and| start by| quickly)? (?:${DO})`,
  `(?:I['’]ll|I will)(?: [\\w'’]+){0,2} (?:${TELL})`,
  `(?:I['’]m on|I am on|working on) (?:this|it|that)|on it`,
  `(?:I['’]m|I am)(?: now| currently| already)? (?:${DOING})`,
  'one (?:sec|second|moment|minute)|give me a (?:sec|second|moment|minute|couple|few)',
  `(?:it|this|that)(?:['’]ll| will) (?:be ready|be done|take)`,
  'couple (?:of )?min(?:ute)?s|in a (?:few|couple) min(?:ute)?s',
].map((words) => wholeWords([words], 'gi'));

const NOT_OR_IF =
  `haven['’]?t|have not|can['’]?t|cannot|can not|couldn['’]?t|could not|won['’]?t|will not|never|not yet|unable to|` +
  'if|once|when|until|before|after|unless|whether';

const PROMISE_HEDGE = wholeWords([
  NOT_OR_IF,
  "don['’]?t|want me to|shall I|should I|do you want me to|would you like me to",
]);

/** Too common to show that a reply speaks of a certain project. */
const CHECK_STOP_WORDS = wordSet(
  `that this with from have will your please about into them they what when where which would could should there their
  then than just like some more also make send find create check look want need only does done going`,
);

export interface WorkUnderWay {
  /** True when a call that starts work succeeded in this turn. */
  started: boolean;
  projects: Pick<Task, 'title' | 'goal'>[];
}

/** Whether a reply promises work that nothing is doing. */
export function unbackedPromise(reply: string, { started, projects }: WorkUnderWay): boolean {
  const text = reply.trim();
  if (started || text.length > LONGEST_PROMISE || !promisesWork(text)) return false;

  const said = new Set(contentWords(text));
  return !projects.some(({ title, goal }) => {
    const shared = [...new Set(contentWords(`${title} ${goal}`))].filter((word) => said.has(word));
    return shared.length >= 2;
  });
}

/** A question is an offer, not a promise. */
function promisesWork(text: string): boolean {
  const sentences = text.match(/[^.!?\r\n]+[.!?]*/g) ?? [];
  return sentences
    .filter((sentence) => !sentence.trimEnd().endsWith('?'))
    .some((sentence) =>
      matchesOf(PROMISE_PATTERNS, sentence).some(
        (at) => !PROMISE_HEDGE.test(sentence.slice(Math.max(0, at - 48), at)),
      ),
    );
}

function contentWords(text: string): string[] {
  return wordsOf(text).filter((word) => word.length >= 4 && !CHECK_STOP_WORDS.has(word));
}

// Claims that something was sent

const I_HAVE = `I(?:['’]ve| have)?(?: just| now| already| gone ahead and| finally)?`;
const WRITTEN = 'e-?mail|mail|message|text|reply|invite';

const SENT_PATTERNS = [
  new RegExp(`\\b${I_HAVE} (?:e-?mailed|texted|messaged|whatsapped)\\b`, 'gi'),
  new RegExp(`\\b${I_HAVE} (?:sent|forwarded)\\b[^.!?\\n]{0,80}\\b(?:${WRITTEN}|whatsapp|dm)`, 'gi'),
  new RegExp(`\\b(?:${WRITTEN})[^.!?\\n]{0,20}\\bha(?:s|ve) been sent\\b`, 'gi'),
  new RegExp(`(?<=^\\s*|[.!?\\n]\\s*)(?:${WRITTEN}) (?:sent|delivered)\\b`, 'gi'),
  /\b(?:sent|emailed) (?:successfully|(?:it|that|this|them) off)\b/gi,
];

/** Up to three words may stand between the denial and the claim. */
const SENT_DENIAL = new RegExp(
  `\\b(?:${NOT_OR_IF}|hasn['’]?t|has not|didn['’]?t|did not|wasn['’]?t|failed to)(?:\\s+[\\w'’]+){0,3}\\s*$`,
  'i',
);

export function claimsSent(reply: string): boolean {
  return matchesOf(SENT_PATTERNS, reply).some(
    (at) => !SENT_DENIAL.test(reply.slice(Math.max(0, at - 40), at)),
  );
}

function sentSince(activity: Activity[], since = ''): boolean {
  return activity.some(
    ({ type, data, createdAt }) =>
      type === 'tool' &&
      !data.isError &&
      (SENDING_TOOLS.has(String(data.tool)) || data.effect === 'communicate') &&
      createdAt >= since,
  );
}

/** Adds the note to a reply that claims a sending nobody did. */
export function guardSentClaims(reply: string, activity: Activity[], note: string, since?: string): string {
  return claimsSent(reply) && !sentSince(activity, since) ? `${reply.trimEnd()}\n\n${note}` : reply;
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
