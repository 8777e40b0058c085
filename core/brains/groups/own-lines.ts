import { escapeRegExp } from '../../foundation/text/text.ts';
import type { Seat } from './roster.ts';

/** What the member says itself: a small brain writes the lines of the others too, as in a play. */
export function ownLines(text: string, { vorl, roster }: Seat): string {
  const speakers = roster.flatMap((member) =>
    [member.label, member.first, member.vorl.name].map(
      (name) => [name.toLowerCase(), member.vorlId] as const,
    ),
  );
  const names = speakers.map(([name]) => escapeRegExp(name)).join('|');
  const opening = new RegExp(`^\\s*(?:\\*\\*)?(${names})(?:\\*\\*)?:(?:\\*\\*)?\\s*`, 'i');

  // Null until somebody is named: that part is the member's own.
  let speaker: string | null = null;
  const lines = text.split('\n').map((line) => {
    const named = opening.exec(line);
    if (named) speaker = new Map(speakers).get(named[1]?.toLowerCase() ?? '') ?? null;
    return { by: speaker, isNamed: named !== null, line, said: line.slice(named?.[0].length ?? 0) };
  });
  const others = lines.filter(({ by, isNamed }) => isNamed && by !== vorl.id);
  const first = lines.findIndex(({ isNamed }) => isNamed);
  // "Mo: what do you think?" speaks to Mo, and after "Here's the plan:" names begin the lines of a list.
  const isAddress = others.length === 1 && first === 0 && lines.every(({ by }) => by !== vorl.id);
  const isList = /:\s*$/.test(text.split('\n').slice(0, first).join('\n'));
  if (others.length === 0 || isAddress || isList) return text;
  return lines
    .filter(({ by }) => by === null || by === vorl.id)
    .map(({ said }) => said)
    .join('\n')
    .trim();
}
