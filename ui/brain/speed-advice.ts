// How quickly the local brain replies, and what would make it quicker.

import type { ManagedSetup } from '../../api/views.ts';
import { capitalized } from '../../core/foundation/text/text.ts';
import { choiceOf, deviceWord, isPhoneDevice, OLLAMA_DOWNLOAD_URL, OLLAMA_SITE } from './setup-texts.ts';

/**
 * `line` is null when nothing is known. An action holds either `href`, for a page to open, or
 * `model`, for a brain to switch to; readers tell them apart by which key is there.
 */
export interface SpeedAdvice {
  line: string | null;
  notes: string[];
  warnings: string[];
  action: { label: string; href: string } | { label: string; model: string } | null;
}

const HOW_TO_UPDATE = 'click its menu bar icon, then Check for Updates.';
const SHORT_MODE =
  'Short mode is on: on the processor, your vorls read shorter instructions so replies start sooner.';

export function speedAdvice(view: ManagedSetup): SpeedAdvice {
  const { start, thinkingNote } = usualWait(view);
  // With no timed reply the wait counts as 0, which keeps the advice that depends on slow starts
  // from appearing.
  const processor = processorAdvice(view, start ?? 0);
  const cache = cacheAdvice(view, start ?? 0);
  // Any part may be missing, so the capital is set after joining: without timings the line can
  // begin with "on the processor".
  const line = told(startWords(start), placeWords(view), cache.words).join(' · ');
  return {
    line: line ? capitalized(line) : null,
    notes: told(thinkingNote, view.shortMode && !isPhoneDevice(view) && SHORT_MODE),
    warnings: told(contextWarning(view), processor.warning, cache.warning),
    action: processor.action ?? null,
  };
}

/**
 * Drops false, undefined and empty texts, which lets callers write `condition && text`.
 */
const told = (...texts: (string | false | undefined)[]) => texts.filter((text): text is string => !!text);

/**
 * For an even count this is the upper of the two middle values. An empty list gives undefined,
 * which the callers read as not known.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

/**
 * One decimal below ten seconds and none from there on: 9000 gives "9.0 s" and 12000 gives "12 s".
 */
const seconds = (ms: number) => `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)} s`;

/** Replies that the owner wanted thought through count only when there are no others. */
function usualWait({ speed }: ManagedSetup) {
  const plain = speed.filter(({ thinking }) => !thinking);
  // Replies that never got a first token are dropped before the last five are taken, so they don't
  // use up places in the sample.
  const sample = (plain.length ? plain : speed).filter(({ firstTokenMs }) => firstTokenMs !== null).slice(-5);
  const start = median(sample.map(({ firstTokenMs }) => firstTokenMs ?? 0));
  const thought = median(sample.map(({ thoughtMs = 0 }) => thoughtMs)) ?? 0;
  // Thinking must take at least 8 seconds and 40% of the wait. For a 12-second start 40% is 4.8,
  // so the 8 seconds decide; for 30 seconds it takes 12. When a condition fails this holds false,
  // which `told` drops.
  const thinkingNote =
    plain.length > 0 &&
    start !== undefined &&
    thought >= Math.max(8000, 0.4 * start) &&
    `Most of that wait is the brain thinking before it answers (about ${seconds(thought)} of ${seconds(start)}), even in Fast. It's part of how this brain gets things right.`;
  return { start, thinkingNote };
}

function startWords(start: number | undefined): string | undefined {
  if (start === undefined) return undefined;
  return start < 1000 ? 'Replies start in under a second' : `Replies start in about ${seconds(start)}`;
}

function placeWords({ processor }: ManagedSetup): string | undefined {
  if (!processor) return undefined;
  // Worked out for every view but used only for "mixed": a share of 0.6 reads "60% on the graphics
  // chip".
  const mixed = `${Math.round(processor.gpuShare * 100)}% on the graphics chip`;
  return { gpu: 'on the graphics chip', mixed, cpu: 'on the processor' }[processor.where];
}

function processorAdvice(
  view: ManagedSetup,
  start: number,
): { warning?: string; action?: SpeedAdvice['action'] } {
  const { processor, computer } = view;
  if (processor?.where === 'mixed') {
    return {
      warning:
        'Part of the brain runs on the processor, which is much slower. A smaller brain fits entirely on the graphics chip.',
    };
  }
  if (processor?.where !== 'cpu') return {};
  // Tested before the smaller brains, because here the remedy is another Ollama, and switching
  // down would leave the cause in place.
  if (computer.platform === 'darwin' && computer.appleSilicon) {
    return {
      warning: `This Mac has Apple silicon, but the brain runs on its processor. That usually means the Intel version of Ollama is installed. Reinstall Ollama from ${OLLAMA_SITE} and replies get many times faster.`,
      action: { label: 'Get Ollama', href: OLLAMA_DOWNLOAD_URL },
    };
  }
  // Small is offered whatever the wait. Once Small or something below it is in use, switchDown
  // gives undefined for it, and Tiny is offered only when replies take more than 15 seconds to
  // start.
  const [small, tiny] = [switchDown(view, 'Small'), switchDown(view, 'Tiny')];
  if (small) {
    return {
      warning: `This ${deviceWord(view)} runs the brain on its processor, where a smaller brain is much quicker. Small is made for it.`,
      action: small,
    };
  }
  if (!tiny || start <= 15_000) return {};
  return {
    warning: `For the quickest replies on this ${deviceWord(view)}, try the Tiny brain. It's simpler, but snappy.`,
    action: tiny,
  };
}

/** The switch to that brain, if it is smaller than the one in use. A custom one counts as the largest. */
function switchDown(view: ManagedSetup, label: string) {
  const inUse = choiceOf(view, view.model);
  // The list runs from small to large, so what stands before the brain in use is smaller. For the
  // first one the slice is empty and there is nothing to switch to.
  const smaller = inUse ? view.choices.slice(0, view.choices.indexOf(inUse)) : view.choices;
  const choice = smaller.find((each) => each.label === label);
  return choice && { label: `Switch to ${label}`, model: choice.model };
}

function contextWarning(view: ManagedSetup): string | undefined {
  const tokens = view.processor?.contextLength;
  // An unknown length says nothing, and neither does one of 16,384 tokens or more. A length of
  // 8192 is told as "8K".
  if (!tokens || tokens >= 16_384 || isPhoneDevice(view)) return undefined;
  return `The brain can only read a short stretch of the chat at once right now (${Math.round(tokens / 1024)}K tokens). Your vorl still recalls earlier messages when they matter, but it follows the conversation best with more. Quit and reopen Kelvo to fix it; if it keeps happening, update Ollama.`;
}

/** Whether Ollama keeps what it has read of the chat from one message to the next. */
function cacheAdvice(
  { speed, processor, ollama }: ManagedSetup,
  start: number,
): { words?: string; warning?: string } {
  // Only long prompts with a known cache count are judged, and the last four of them at most. The
  // limit on prompt tokens also keeps the division away from zero.
  const kept = speed
    .filter(({ cachedTokens, promptTokens }) => cachedTokens !== null && promptTokens > 1500)
    .slice(-4)
    .map(({ cachedTokens, promptTokens }) => (cachedTokens ?? 0) / promptTokens);
  if (kept.length < 2) {
    // Too few shares to judge the cache by, so a start above 8 seconds has to serve as the sign.
    // On the processor that wait has advice of its own, and without a version the sentence
    // couldn't name one.
    if (start <= 8000 || processor?.where === 'cpu' || !ollama.version) return {};
    return {
      warning: `Replies are slow to start. Updating Ollama (you have ${ollama.version}) may help: ${HOW_TO_UPDATE}`,
    };
  }
  // The first kept share is left out of the test. Shares of 0.9 and 0.1 therefore warn, as only
  // the 0.1 is looked at.
  if (kept.slice(1).every((share) => share < 0.3)) {
    return {
      warning: `Ollama is re-reading the whole chat for every message, which makes replies slow. Updating Ollama should fix it: ${HOW_TO_UPDATE}`,
    };
  }
  // One share of 0.7 is enough for the good words. Anything between, such as 0.5 and 0.6, says
  // nothing either way.
  return kept.some((share) => share >= 0.7) ? { words: 'picks up where it left off' } : {};
}
