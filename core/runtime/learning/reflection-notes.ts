// The notes that a brain looks back over, and the way from a lesson back to the notes that it rests on.

import { oneLineCut } from '../../brains/memory/lesson-text.ts';
import type { Lesson } from '../../brains/memory/lessons.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import { counted, truncate } from '../../foundation/text/text.ts';
import { isDecided, isThumbs, type LearningSignal, type Outcome } from './outcomes.ts';

/**
 * Limits the notes alone. The known lessons are added after the cut, so long notes can't push them
 * out.
 */
const DIGEST_CHARS = 3500;
/** Of projects, of other signals, and of known lessons. */
const MOST_SHOWN = 12;

/** What stands under one label, such as P1 or S2. */
interface Note {
  outcome?: Outcome;
  signals: LearningSignal[];
  /** Of its project; empty for something in the chat. */
  title: string;
}

export interface ReflectionDigest {
  text: string;
  /**
   * Keys are in capitals, P for projects and S for other signals, each counted from 1.
   * provenanceOf relies on that spelling.
   */
  labels: Map<string, Note>;
  /** The lessons that the text lists, in their numbered order. */
  known: Lesson[];
}

export function reflectionDigest(
  outcomes: Outcome[],
  signals: LearningSignal[],
  lessons: Lesson[],
  titleOf: (taskId: string) => string,
): ReflectionDigest {
  // Takes the front of the list, so the outcomes have to come newest first, as the heading in the
  // text says.
  const shown = outcomes.slice(0, MOST_SHOWN);
  const counting = withLastThumbs(signals);
  // Signals of a project that didn't fit among those shown land here too, next to those from the
  // chat. With 13 outcomes, a correction to the thirteenth gets an S label. The cut keeps the end
  // of the list, where the signals above keep the front.
  const others = counting
    .filter(({ taskId }) => !shown.some((outcome) => outcome.taskId === taskId))
    .slice(-MOST_SHOWN);
  const labels = new Map<string, Note>();
  const lines: string[] = [];

  if (shown.length > 0) lines.push('Projects that ended (newest first):');
  for (const [index, outcome] of shown.entries()) {
    const own = counting.filter(({ taskId }) => taskId === outcome.taskId);
    labels.set(`P${index + 1}`, { outcome, signals: own, title: outcome.title });
    lines.push(
      `P${index + 1}. ${outcomeText(outcome)}`,
      ...own.map((signal) => `   - ${signalText(signal)}`),
    );
  }
  if (others.length > 0) lines.push('Other things they did:');
  for (const [index, signal] of others.entries()) {
    labels.set(`S${index + 1}`, { signals: [signal], title: signal.taskId ? titleOf(signal.taskId) : '' });
    lines.push(`S${index + 1} ${signalText(signal)}`);
  }

  // Kept in the order in which they are numbered, because the brain answers with places: number 1
  // in the text is known[0].
  const known = lessons.slice(0, MOST_SHOWN);
  const listed = known.map(({ text }, index) => `\n${index + 1}. ${oneLineCut(text, 200)}`).join('');
  const text = truncate(lines.join('\n'), DIGEST_CHARS) + (listed && `\n\nLessons already known:${listed}`);
  return { text, labels, known };
}

/** Of several thumbs on one message the last one counts. */
function withLastThumbs(signals: LearningSignal[]): LearningSignal[] {
  // A later entry for the same message overwrites an earlier one, so this relies on the signals
  // coming oldest first. Thumbs with no message id share one entry here, which is why the filter
  // below lets them through without looking at it.
  const last = new Map(
    signals.filter(({ kind }) => kind === 'thumbs').map((signal) => [signal.messageId, signal]),
  );
  return signals.filter(
    (signal) => signal.kind !== 'thumbs' || !signal.messageId || last.get(signal.messageId) === signal,
  );
}

const quoted = (lead: string, words: string): string => (words ? `${lead}“${words}”` : '');
const thumbOf = (signal: LearningSignal): string => (isThumbs(signal, 1) ? 'thumbs-up' : 'thumbs-down');

const ENDINGS: Record<string, string> = { completed: 'finished', failed: "couldn't finish" };
const ANSWERS: Record<string, string> = { approved: 'said yes', denied: 'said no', skipped: 'skipped it' };

function outcomeText({ request, status, steps, toolErrors, durationMs }: Outcome): string {
  const asked = request && `They asked: “${oneLineCut(request, 160)}”. `;
  const errors = toolErrors > 0 ? `, ${counted(toolErrors, 'tool error')}` : '';
  return `${asked}It ${ENDINGS[status] ?? 'cancelled'} after ${counted(steps, 'step')}${errors}, ${durationWords(durationMs)}.`;
}

/**
 * Rounds to whole minutes first: 29 seconds gives 0 and reads as under a minute, 89 minutes stay
 * minutes, and 90 become 1.5 hours, rounded to 2.
 */
function durationWords(ms: number): string {
  const minutes = Math.round(ms / MINUTE_MS);
  if (minutes < 1) return 'under a minute';
  return minutes < 90 ? counted(minutes, 'minute') : counted(Math.round(minutes / 60), 'hour');
}

function signalText(signal: LearningSignal): string {
  const { kind, data } = signal;
  switch (kind) {
    case 'thumbs':
      return `they gave a ${thumbOf(signal)}${quoted(' and wrote ', data.comment)}`;
    case 'approval': {
      const what = data.app ? `${data.tool} (${data.app})` : data.tool;
      return `asked first about ${what}: they ${ANSWERS[data.status] ?? 'did it themselves'}${quoted(', noting ', data.note)}`;
    }
    case 'correction':
      return `they corrected what the ${signal.taskId ? 'project came back with' : 'assistant said'}: “${data.said}”`;
    case 'repeat':
      return `within a few hours they asked for something very similar again: “${data.said}”`;
    case 'thanks':
      return `they said thanks: “${data.said}”`;
  }
}

/** Where a lesson comes from: in words for the owner, and as the ids of what it rests on. */
export function provenanceOf(from: string[], { labels }: ReflectionDigest): { from: string; refs: string[] } {
  // Labels are put in capitals, so "p1" finds P1. One that the brain made up finds nothing and
  // drops out.
  const notes = from.flatMap((label) => labels.get(label.toUpperCase()) ?? []);
  // Covers each note that was found, even though the words name just one source.
  const refs = notes.flatMap(({ outcome, signals }) =>
    [...(outcome ? [outcome] : []), ...signals].map(({ id }) => id),
  );
  // Orders the signals of the cited notes by rank, then strong before weak. A thumbs-down on one
  // project thus wins over a thanks on another, whichever was cited first.
  const [best] = notes
    .flatMap(({ signals, title }) => signals.map((signal) => ({ signal, title })))
    .sort((a, b) => rankOf(a.signal) - rankOf(b.signal) || Number(b.signal.strong) - Number(a.signal.strong));
  if (best) return { from: sourceWords(best.signal, best.title), refs };
  // Reached when no cited note has a signal. Notes with an S label always have one, so what is
  // left is a project cited for its outcome, or no known label at all.
  const project = notes.find(({ outcome }) => outcome);
  return { from: project ? `from how “${project.title}” went` : 'from how things went', refs };
}

/** The most telling first. */
function rankOf(signal: LearningSignal): number {
  const { kind } = signal;
  // The place of the first true is the rank: a thumbs-down gives 0, a denied step 1, a correction
  // 2, a repeat 3, a thumbs-up 4. The last entry catches the rest with 5, so indexOf never answers
  // -1, which would sort to the front. The thumbs-down has to stand before the plain thumbs check,
  // as it passes both.
  return [
    isThumbs(signal, -1),
    isDecided(signal, 'denied'),
    kind === 'correction',
    kind === 'repeat',
    kind === 'thumbs',
    true,
  ].indexOf(true);
}

/**
 * Speaks to the owner as "you", while the digest for the brain says "they".
 */
function sourceWords(signal: LearningSignal, title: string): string {
  switch (signal.kind) {
    case 'thumbs':
      return `from a ${thumbOf(signal)} ${title ? `on “${title}”` : 'in chat'}`;
    case 'approval':
      return isDecided(signal, 'denied')
        ? `from you turning something down in “${title}”`
        : `from the steps you OK'd in “${title}”`;
    case 'correction':
      return title ? `from you correcting “${title}”` : 'from you correcting it in chat';
    case 'repeat':
      return `from you asking for “${title}” again`;
    case 'thanks':
      return `from you saying thanks for “${title}”`;
  }
}
