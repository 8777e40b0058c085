// The memory keeper: a call to the brain that rewrites a chat's memory from the old one and what was said since.

import { truncateMiddle } from '../../foundation/text/text.ts';
import type { ModelRouter, RouteOptions } from '../../models/router.ts';
import { type ChatMemory, cutAtSentence, isBriefHeading, isCutBrief } from './memory-brief.ts';

/** The longest each part of the memory may be, in characters. */
export type KeeperLimits = Record<keyof ChatMemory, number>;

export interface KeeperRequest {
  /** `memoryKeeperPrompt`, with what this kind of chat adds to it. */
  system: string;
  memory: ChatMemory | null;
  /** The messages that are about to be left out, written as text. */
  lines: string;
  limits: KeeperLimits;
  signal?: AbortSignal;
}

const MESSAGES_HEADING = 'MESSAGES SINCE (oldest first):';

/** A shorter text may begin like another by chance; a longer one is a line that was cut off. */
const SHORTEST_COPY = 16;

/** Null when there is nothing to write down, or the keeper wrote nothing of use. */
export async function askMemoryKeeper(
  router: ModelRouter,
  { system, memory, lines, limits, signal }: KeeperRequest,
  route: RouteOptions,
): Promise<ChatMemory | null> {
  if (!lines && !isCutBrief(memory)) return null;
  const text = [
    memory?.longTerm && `LONG-TERM NOTES SO FAR:\n${memory.longTerm}`,
    memory?.recent && `RECENT NOTES SO FAR:\n${memory.recent}`,
    `${MESSAGES_HEADING}\n${lines || '(none)'}`,
  ]
    .filter(Boolean)
    .join('\n\n');
  const reply = await router.run(
    'summarize',
    {
      system,
      tools: [],
      transcript: [{ role: 'user', text: truncateMiddle(text, 24_000) }],
      effort: 'low',
      maxOutputTokens: Math.round((limits.longTerm + limits.recent) / 2) + 100,
      signal,
    },
    route,
  );
  const written = withoutCopies(reply.text, system, lines);
  return saysAnythingNew(written, memory)
    ? mergeKeeperReply(memory, parseKeeperReply(written), limits)
    : null;
}

/** A small brain hands back its instructions, or the messages as they were. That is no memory. */
function withoutCopies(reply: string, system: string, messages: string): string {
  const given = linesOf(`${system}\n${MESSAGES_HEADING}\n${messages}`);
  const isCopy = (text: string) =>
    text.length < SHORTEST_COPY ? given.includes(text) : given.some((line) => line.startsWith(text));
  return reply
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => !line || keeperHeading(line) || !(isCopy(line) || isBriefHeading(line)))
    .join('\n');
}

function saysAnythingNew(reply: string, memory: ChatMemory | null): boolean {
  const known = new Set(linesOf(`${memory?.longTerm ?? ''}\n${memory?.recent ?? ''}`));
  return linesOf(reply).some((line) => !known.has(keeperHeading(line)?.rest ?? line));
}

const linesOf = (text: string) => ['', ...text.split('\n').map((line) => line.trim())];

export function memoryKeeperPrompt({ longTerm, recent }: KeeperLimits): string {
  return `You keep a personal assistant's memory of its chat with one person. The assistant (a "vorl": "you" in these notes) reads only your notes and the latest few messages, so they must let it carry on as if it remembered every word that matters, and nothing more.

Reply with exactly two parts, in this order, each starting with its heading on a line of its own:

LONG-TERM
What stays true over weeks: who they are, the people in their life and who is who, where they live and work or study, their routines, likes and dislikes, and how they like to be talked to. What they asked you to do or keep an eye on (inboxes, accounts, files, shopping, standing requests). The accounts and apps you were given, and how such things are to be done: what to ask first, what never to do, what you learned from corrections. Ongoing goals and projects. A short line each. Start from the long-term notes you were given: keep what is still true, fix what changed, add what is new, drop what no longer matters. At most ${longTerm} characters.

RECENT
What has been going on lately, oldest first: the thread of the conversation, plans and dates, decisions, projects started or finished and what they found, promises and things you said you would remember, open questions and approvals, and how they seemed to feel. End with what you were last talking about. At most ${recent} characters.

Rules:
- Write in the third person: "They" for the person, "You" for the assistant.
- Keep every name, date, time, place, number and amount exactly as said, and their own words where those matter.
- Leave out greetings, small talk, and in RECENT anything that LONG-TERM already says.
- Never write down a password, a card or bank number, an ID number or an API key, even if they said one.
- Plain text, no preamble.`;
}

type KeeperReply = Record<keyof ChatMemory, string | null>;

/** Without any heading, the whole reply counts as the recent part. */
export function parseKeeperReply(reply: string): KeeperReply {
  const sections: Partial<Record<keyof ChatMemory, string[]>> = {};
  let section: string[] | undefined;
  for (const line of reply.split('\n')) {
    const heading = keeperHeading(line);
    if (heading && !sections[heading.part]) {
      section = [heading.rest];
      sections[heading.part] = section;
    } else {
      section?.push(line);
    }
  }
  if (!section) return { longTerm: null, recent: reply.trim() || null };
  return {
    longTerm: sections.longTerm?.join('\n').trim() ?? null,
    recent: sections.recent?.join('\n').trim() ?? null,
  };
}

/** Null without a recent part; a missing long-term part leaves the old one. */
export function mergeKeeperReply(
  previous: ChatMemory | null,
  reply: KeeperReply,
  limits: KeeperLimits,
): ChatMemory | null {
  if (!saysSomething(reply.recent)) return null;
  const longTerm = saysSomething(reply.longTerm) ? reply.longTerm : (previous?.longTerm ?? '');
  return {
    longTerm: cutAtSentence(longTerm, limits.longTerm),
    recent: cutAtSentence(reply.recent, limits.recent),
  };
}

/** Models dress headings up: "## Recent", "**Long-term notes:**", "RECENT – they moved". */
function keeperHeading(line: string): { part: keyof ChatMemory; rest: string } | null {
  const plain = line
    .replace(/^[\s#>*_-]+/, '')
    .replace(/[*_]/g, '')
    .trim();
  const found =
    /^(long[- ]?term|recent)(?:\s+(?:notes(?: so far)?|memory|summary|part))?(?:\s*[:–—-](.*))?$/i.exec(
      plain,
    );
  if (!found) return null;
  const part = found[1]?.toLowerCase() === 'recent' ? 'recent' : 'longTerm';
  return { part, rest: found[2]?.trim() ?? '' };
}

function saysSomething(text: string | null): text is string {
  return !!text && !/^(?:none|nothing|n\/a|-|\((?:none|nothing|nothing yet)\))\.?$/i.test(text);
}
