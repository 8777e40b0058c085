// The first and cheapest judge: the words of a message, and what is known of its sender.

import type { InboxAction } from '../../../foundation/vocabulary/inbox-words.ts';
import { foldText } from '../inbox-text.ts';
import { type CleanItem, DEFAULT_SENDER_SCORE, type SenderFacts, type SourceKind } from '../inbox-types.ts';
import {
  AUTOMATED_LOCAL_PARTS,
  BULK_PHRASES,
  DIRECT_ASK,
  INBOX_KEYWORDS,
  type Keyword,
  PROMO_WORDS,
  QUESTION_MARK,
  QUESTION_WORD,
  SECOND_PERSON,
  STRONG_TOPICS,
  TOPICS,
} from './triage-words.ts';

export type TriageInput = Pick<
  CleanItem,
  'fromAddress' | 'subject' | 'snippet' | 'unread' | 'automated' | 'replied'
> & { kind: SourceKind };

/** `ask` leaves it to the brain; its reason and action hold until then. */
export interface InboxVerdict {
  /**
   * `muted` and `seen` are stored as the message's status, `decided` still has to get past
   * `placeFor`, and `ask` waits for the brain.
   */
  kind: 'muted' | 'seen' | 'decided' | 'ask';
  importance: number;
  reason: string;
  action: InboxAction;
}

type Grounds = Pick<InboxVerdict, 'reason' | 'action'>;

const ASKED = 'they asked a question';

/**
 * The first check that fits decides, so their order is part of the rules: a mute beats a very
 * important sender, and a low score beats past replies.
 */
export function triageMessage(input: TriageInput, sender: SenderFacts): InboxVerdict {
  if (sender.muted) return { ...ignored('You asked me to stop flagging them'), kind: 'muted' };
  if (!input.unread) return { ...ignored('You had already read it'), kind: 'seen' };

  const words = readWords(input);
  const { points, top, strong, question } = words;
  const isValued = sender.vip || sender.score >= 0.7;
  // A reply to this message is enough by itself; otherwise it takes two earlier ones.
  const isEngaged = input.replied || sender.replies >= 2;
  // The source's own mark counts whoever writes. Guesses from words are dropped for an engaged
  // sender, and promotional words also give way to a question. A valued sender is spared on the
  // next line in either case.
  const isMachineMail = input.automated || (!isEngaged && (words.bulk || (words.promo && !question)));
  if (isMachineMail && !isValued) return judgeMachineMail(words);

  const isChat = input.kind === 'whatsapp';
  const detail = top?.reason ?? (question ? ASKED : undefined);
  const action = question ? 'reply' : (top?.action ?? 'read');
  if (sender.vip) {
    // Never below 2, even when the words say nothing; a question or a single point lifts it to 3.
    return decided(points >= 1 || question ? 3 : 2, {
      reason: withReason('you marked them very important', detail),
      action,
    });
  }
  if (sender.score < 0.4) {
    // At a score of 0.3, two points are enough; at 0.2 it takes a strong topic. Either way the
    // result stays at 2, however many points there are.
    const mattersAnyway = strong.length > 0 || (points >= 2 && sender.score > 0.25);
    return top && mattersAnyway ? decided(2, top) : ignored("you told me they aren't important");
  }
  // Very important senders have returned by now, so `isValued` means a score of at least 0.7 from
  // here on.
  if (isValued || isEngaged) {
    const familiar = isChat ? 'someone you chat with often' : 'someone you reply to';
    const who = isValued && !input.replied ? 'someone whose messages matter to you' : familiar;
    return decided(points >= 2 ? 3 : 2, { reason: withReason(who, detail), action });
  }
  // From a sender with no standing, 2 or 3 points give importance 2, and 4 or more give 3.
  if (top && points >= 2) return decided(points >= 4 ? 3 : 2, top);

  // A direct question by email from a sender with no opens and no raised score isn't decided here,
  // but goes to the brain.
  const isFamiliar = sender.opens > 0 || sender.score > DEFAULT_SENDER_SCORE || isChat;
  if (words.direct && isFamiliar)
    return decided(2, { reason: withReason(ASKED, top?.reason), action: 'reply' });
  return { kind: 'ask', importance: 1, reason: detail ?? "can't tell from the words", action };
}

function readWords({ subject, snippet, fromAddress }: TriageInput) {
  const text = foldText(`${subject} ${snippet}`);
  // A keyword counts once, however often it occurs. Patterns tested here mustn't carry the `g` or
  // `y` flag, as `test` would then resume where its last match ended.
  const hits = INBOX_KEYWORDS.filter(({ pattern }) => pattern.test(text));
  const parts = [subject, snippet].map((part) => foldText(part).trim());
  // Looks at subject and snippet separately, so a pattern tied to the start or end of a text can
  // match in either.
  const has = (pattern: RegExp) => parts.some((part) => pattern.test(part));
  return {
    hits,
    points: hits.reduce((sum, { weight }) => sum + weight, 0),
    top: topTopic(hits),
    strong: hits.filter(({ topic, weight }) => weight === 2 && STRONG_TOPICS.includes(topic)),
    promo: PROMO_WORDS.test(text),
    bulk: AUTOMATED_LOCAL_PARTS.test(fromAddress) || BULK_PHRASES.test(text),
    question: has(QUESTION_MARK) || has(QUESTION_WORD) || has(DIRECT_ASK),
    direct: has(DIRECT_ASK) || (has(QUESTION_MARK) && has(SECOND_PERSON)),
  };
}

function judgeMachineMail({ hits, strong, promo }: ReturnType<typeof readWords>): InboxVerdict {
  // Promotional words win over strong topics, so an offer that mentions one is still ignored.
  if (promo) return ignored('a promotion or newsletter');
  const top = topTopic(hits.filter(({ topic }) => STRONG_TOPICS.includes(topic)));
  // One strong hit gives 2, two or more give 3. A hit on a strong topic with a weight other than 2
  // can supply the reason, but doesn't get the message through.
  return top && strong.length > 0 ? decided(strong.length >= 2 ? 3 : 2, top) : ignored('looks automated');
}

function topTopic(hits: Keyword[]): Grounds | undefined {
  // The order of `TOPICS` ranks them: the first with a hit gives reason and action, even if
  // another topic has more points.
  return Object.entries(TOPICS).find(([name]) => hits.some(({ topic }) => topic === name))?.[1];
}

function withReason(first: string, second?: string): string {
  return second ? `${first}, ${second}` : first;
}

function decided(importance: number, grounds: Grounds): InboxVerdict {
  return { kind: 'decided', importance, ...grounds };
}

function ignored(reason: string): InboxVerdict {
  // Still a `decided` verdict: `placeFor` sees the 0 and skips the message with this reason kept.
  return decided(0, { reason, action: 'ignore' });
}
