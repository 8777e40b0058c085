// How the vorls of a group chat are called, and who a message speaks to.

import { isRecord } from '../text/json.ts';
import { collapseSpaces, escapeRegExp } from '../text/text.ts';
import type { Stored } from './stored.ts';

/** Begins the ids of groups; a chat is named by its vorl's id or its group's. */
export const GROUP_ID = 'grp';

export const MIN_GROUP_MEMBERS = 2;
export const MAX_GROUP_MEMBERS = 5;

/** Who answers a message that names nobody: every member, or only the last speaker. */
export const GROUP_REPLY_MODES = ['all', 'mentions'] as const;
export type GroupReplyMode = (typeof GROUP_REPLY_MODES)[number];

/** Where one member stands with one owner message. */
const TURN_STATES = ['queued', 'typing', 'done', 'passed'] as const;
export type TurnState = (typeof TURN_STATES)[number];

/** What one member did with its turn. */
export interface TurnHistoryEntry {
  by: string;
  said: boolean;
  /** The id of its message. */
  msg?: string;
  /** The members that the message speaks to. */
  to: string[];
}

/** How far a group is with an owner message, which keeps it. */
export interface RoundProgress {
  /** The vorls that it names. */
  mentions?: string[];
  /** By the vorl's id. */
  turns?: Record<string, TurnState>;
  history?: TurnHistoryEntry[];
  round?: 1 | 2;
}

const EVERYONE_WORDS = ['everyone', 'everybody', 'all', 'group', 'team'];

export interface GroupLabel {
  vorlId: string;
  /** Tells the vorl apart within its group. */
  label: string;
  /** The first word of its name. */
  first: string;
}

export interface MentionSpan {
  /** At the "@". */
  start: number;
  end: number;
  ids: string[];
  everyone: boolean;
}

/** First names, whole names where two members share the first, and numbers where even those are alike. */
export function groupLabels(members: { id: string; name: string }[]): GroupLabel[] {
  const named = members.map(({ id, name }) => {
    const whole = collapseSpaces(name) || 'Vorl';
    return { id, whole, first: whole.split(' ')[0] as string };
  });
  const bases = named.map(({ whole, first }) =>
    named.filter((other) => sameName(other.first, first)).length > 1 ? whole : first,
  );
  return named.map(({ id, first }, at) => {
    const base = bases[at] as string;
    const alike = bases.slice(0, at).filter((earlier) => sameName(earlier, base)).length;
    return { vorlId: id, label: alike > 0 ? `${base} (${alike + 1})` : base, first };
  });
}

function sameName(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase();
}

/** The group's own name, or one made of its members'. */
export function groupTitle(name: string, labels: GroupLabel[]): string {
  const given = collapseSpaces(name);
  if (given) return given;
  if (labels.length === 0) return 'Group';
  const shown = labels.map(({ label }) => label);
  const last = labels.length > 3 ? `${labels.length - 3} more` : (shown.pop() as string);
  return shown.length > 0 ? `${shown.slice(0, 3).join(', ')} & ${last}` : last;
}

/** Every @-mention of a text. A member's name wins over the words that mean everyone. */
export function mentionSpans(text: string, labels: GroupLabel[]): MentionSpan[] {
  const bearers = bearersByName(labels);
  const mention = new RegExp(
    `(?<![\\p{L}\\p{N}_.])@(${anyOf([...bearers.keys(), ...EVERYONE_WORDS])})(?![\\p{L}\\p{N}_])`,
    'gu',
  );
  return [...foldCase(text).matchAll(mention)].map((match) => {
    const ids = bearers.get(match[1] as string);
    return {
      start: match.index,
      end: match.index + match[0].length,
      ids: ids ?? [],
      everyone: ids === undefined,
    };
  });
}

export function mentionsIn(text: string, labels: GroupLabel[]): { ids: string[]; everyone: boolean } {
  const spans = mentionSpans(text, labels);
  return {
    ids: [...new Set(spans.flatMap((span) => span.ids))],
    everyone: spans.some((span) => span.everyone),
  };
}

/** The vorls that a text mentions, and those it opens by name, as in "Pip, look at this". */
export function spokenTo(text: string, labels: GroupLabel[]): string[] {
  const bearers = bearersByName(labels);
  const opening = new RegExp(`^(${anyOf([...bearers.keys()])})\\s*[,:–—-]`, 'u').exec(foldCase(text.trim()));
  const opened = bearers.get(opening?.[1] ?? '') ?? [];
  return [...new Set([...mentionsIn(text, labels).ids, ...opened])];
}

/** Labels and first names with the vorls that bear them, longest first so that whole names win. */
function bearersByName(labels: GroupLabel[]): Map<string, string[]> {
  const names = labels.flatMap(({ label, first }) => [foldCase(label), foldCase(first)]);
  const longestFirst = [...new Set(names)].filter(Boolean).sort((a, b) => b.length - a.length);
  return new Map(
    longestFirst.map((name) => [
      name,
      labels
        .filter(({ label, first }) => [label, first].some((each) => foldCase(each) === name))
        .map(({ vorlId }) => vorlId),
    ]),
  );
}

function anyOf(names: string[]): string {
  return names.map(escapeRegExp).join('|');
}

/** Lower case that keeps every character at its place. */
function foldCase(text: string): string {
  return text.replace(/./gsu, (character) => {
    const lower = character.toLowerCase();
    return lower.length === character.length ? lower : character;
  });
}

/** "A, B and C" */
export function nameList(names: string[]): string {
  if (names.length < 2) return names[0] ?? '';
  return `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`;
}

export function lastLine(label: string | null, text: string): string {
  const line = collapseSpaces(text);
  return label ? `${label}: ${line}` : line;
}

function turnStateOf(value: unknown): TurnState | null {
  return TURN_STATES.find((state) => state === value) ?? null;
}

/** How far each member is with an owner message, from the message's data. */
export function turnsOf(data: Stored<RoundProgress>): Record<string, TurnState> {
  if (!isRecord(data.turns)) return {};
  return Object.fromEntries(
    Object.entries(data.turns).flatMap(([vorlId, value]) => {
      const state = turnStateOf(value);
      return state ? [[vorlId, state]] : [];
    }),
  );
}

/** The members who have read an owner message. */
export function readers(data: Stored<RoundProgress>): string[] {
  return Object.entries(turnsOf(data)).flatMap(([vorlId, state]) => (state === 'queued' ? [] : [vorlId]));
}
