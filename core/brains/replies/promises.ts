// A small brain likes to say that it is on something when nothing of the kind was begun. English wording only.

import { wholeWords, wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { matchesOf, NOT_OR_IF, ownClaims, UP_TO_THEM } from './own-claims.ts';

const LONGEST_PROMISE = 420;
const WILL = `(?:I['’]ll|I will|I['’]m going to|I am going to|I['’]m about to|let me)(?: now| just| go ahead and| start by| quickly| also| then)?`;
const A_THING = '(?:you |them |us |up )?(?:an?|the|your|some|it|that|this|them)';

const A_MOMENT = '(?:sec|second|moment|minute|(?:couple of|few) (?:seconds|moments|minutes|hours))';

/** Coming back with something later takes something that runs: nothing else can speak up by itself. */
const COMES_BACK = wholeWords(
  [
    `(?:I['’]ll|I will|I['’]m going to)(?: [\\w'’]+){0,2} (?:get back to you|come back to you|report back|keep you (?:posted|updated))`,
    `(?:I['’]ll|I will)(?: [\\w'’]+){0,2} (?:let you know|tell you|(?:message|text|ping|notify|update) you)(?= *(?:[.!;,]|$)| (?:when (?:it|that|this|they)|once|as soon as|what I (?:find|learn|hear)|how it|soon|shortly|later)\\b)`,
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
    `(?:I['’]m|I am)(?: now| currently| already)? (?:researching|investigating|looking (?:into|up|for)|digging into|checking(?! (?:in|out))|searching|monitoring|working on (?:it|that|this)|(?:putting|pulling) together|compiling|preparing(?! (?:for|to))|booking|ordering)`,
    `(?:I['’]m|I am)(?: already| right)? on (?:it|this|that)|^\\W*(?:\\w+\\W+){0,2}on it`,
    `(?:(?:give me|just|only) (?:a|one)|^\\W*(?:\\w+\\W+){0,2}one) ${A_MOMENT}(?= *(?:[.!,;:…–—-]|$)| (?:please|to|while)\\b)`,
  ],
  'gi',
);

const PROMISE_HEDGE = wholeWords([
  NOT_OR_IF,
  "don['’]?t|want me to|shall I|should I|do you want me to|would you like me to",
]);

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
