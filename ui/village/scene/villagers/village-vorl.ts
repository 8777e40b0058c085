// A vorl as the village draws it, and the words on its sign and in its bubble.

import { collapseSpaces, cutAtWord } from '../../../../core/foundation/text/text.ts';
import type { Look } from '../../../../core/foundation/vocabulary/look.ts';
import type { AvatarMood } from '../../../avatar/moods.ts';
import type { Here } from '../../stage/figure.ts';
import type { Offset } from '../../stage/wander.ts';

export interface Work {
  title: string;
  detail: string | null;
}

export interface VillageVorl {
  id: string;
  name: string;
  look: Look;
  /** Paused, or in its quiet hours. */
  asleep: boolean;
  /** Busy, lately chatted with, or called out. */
  out: boolean;
  work: Work | null;
  mood?: AvatarMood;
  flush?: number;
  facing?: 'front' | 'away';
  bubble?: string;
  /** How far the owner has dragged it. */
  lift: Offset | null;
  /** It waves whenever this changes. */
  wave: number;
  /** Its quick chat is open. */
  listening: boolean;
}

export function villagerHere({ out, asleep, work }: Pick<VillageVorl, 'out' | 'asleep' | 'work'>): Here {
  if (work?.title.trim() && (out || !asleep)) return 'working';
  return out ? 'idle' : 'inside';
}

/** For `memo`: the screen makes new records all the time, and most say the same as before. */
export function sameVillager<Props extends { vorl: VillageVorl }>(a: Props, b: Props): boolean {
  const keys = Object.keys(a) as (keyof Props)[];
  return keys.every((key) =>
    key === 'vorl' ? JSON.stringify(a.vorl) === JSON.stringify(b.vorl) : a[key] === b[key],
  );
}

export function workSignText(work: Work | null): Work | null {
  const title = ellipsizeAtWord(work?.title ?? '', 120);
  return title ? { title, detail: ellipsizeAtWord(work?.detail ?? '', 140) || null } : null;
}

export function homeLabel(vorl: VillageVorl): string {
  const here = villagerHere(vorl);
  const sign = here === 'working' && workSignText(vorl.work);
  const doing = sign ? ` is building: ${sign.title}${sign.detail ? `. ${sign.detail}` : ''}` : '';
  return `${vorl.name}${here === 'inside' ? ', asleep inside' : doing}: open the chat`;
}

/** Cut to `max` characters, at a word where one ends late enough. `more` says that further text follows. */
function ellipsizeAtWord(text: string, max: number, more = false): string {
  const words = collapseSpaces(text);
  if (words.length <= max && !more) return words;
  return words.length < max ? `${words}…` : cutAtWord(words, max - 1);
}

const BUBBLE_LINE = 18;
/** Enough for the longest apology. */
const BUBBLE_LINES = 3;

/** The text in short lines, broken between words. */
export function bubbleLines(text: string): string[] {
  const fitting = new RegExp(`\\S.{0,${BUBBLE_LINE - 1}}(?= |$)|\\S+`, 'g');
  const lines = text.split(/\r?\n/).flatMap((line) => collapseSpaces(line).match(fitting) ?? []);
  return lines
    .slice(0, BUBBLE_LINES)
    .map((line, at) =>
      ellipsizeAtWord(line, BUBBLE_LINE, at === BUBBLE_LINES - 1 && lines.length > BUBBLE_LINES),
    );
}

const LETTER_WIDTHS: [RegExp, number][] = [
  [/[iIl.,'!:;|`…]/, 0.32],
  [/[ ()[\]{}\-tfrj]/, 0.4],
  [/[mwMW@%]/, 0.95],
  [/[A-Z]/, 0.7],
  [/\d/, 0.58],
];

/** A guess that needs no layout. */
export function bubbleTextWidth(line: string, fontSize: number): number {
  const widths = [...line].map(
    (letter) => LETTER_WIDTHS.find(([letters]) => letters.test(letter))?.[1] ?? 0.56,
  );
  return widths.reduce((sum, width) => sum + width, 0) * fontSize;
}
