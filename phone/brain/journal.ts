// Notices that the phone closed the app while a brain was loaded, and asks less of the memory the next time.

import { recordIn } from '../../core/foundation/text/json.ts';
import { formatCounted } from '../../ui/kit/words/counts.ts';
import type { Marks } from '../host/marks.ts';

export type BrainState = 'off' | 'loading' | 'thinking' | 'ready';

interface Run {
  version: string;
  front: boolean;
  brain: BrainState;
  model?: string;
  context?: number;
}

interface Limits {
  version: string;
  /** The longest chat memory allowed, by model. */
  contexts: Record<string, number>;
  /** Models that aren't started unless the owner chooses them. */
  skip: string[];
  strikes: number;
}

export interface BrainStrike {
  model: string;
  context: number;
  brain: BrainState;
  action: keyof typeof STRIKE_NOTICES;
}

const RUN = 'kelvo.run';
const LIMITS = 'kelvo.brainLimits';
const LEAST_CONTEXT = 2048;

export const STRIKE_NOTICES = {
  'smaller-memory':
    'Vorls closed while its brain was thinking, probably because this phone ran low on memory. It now thinks with a shorter memory of the chat.',
  'lighter-brain':
    'Vorls closed again while its brain was thinking. It now starts with a lighter brain. You can change it in Settings → Brain.',
  'nothing-left':
    'Vorls keeps closing while its brain is thinking, even with the smallest setting. You can pair this phone with your computer in Settings and let the computer think.',
};

export class BrainJournal {
  readonly limits: Limits;
  /** How the last run ended, if it ended badly. */
  readonly strike: BrainStrike | null;
  readonly #marks: Marks;
  #run: Run;

  /** `lastRunLives`: in another window, so its loaded brain has closed nothing. */
  constructor(marks: Marks, version: string, front: boolean, lastRunLives = false) {
    const known = recordIn(marks.get(LIMITS) ?? '');
    this.#marks = marks;
    // An update may need less memory, so it starts without limits.
    this.limits = { version, contexts: {}, skip: [], strikes: 0, ...(known.version === version && known) };
    this.strike = lastRunLives ? null : this.#settle(recordIn(marks.get(RUN) ?? ''));
    marks.set(LIMITS, JSON.stringify(this.limits));
    this.#run = { version, front, brain: 'off' };
    this.#note({});
  }

  setFront(front: boolean): void {
    this.#note({ front });
  }

  setBrain(brain: BrainState, model?: string, context?: number): void {
    this.#note(brain === 'off' || model ? { brain, model, context } : { brain });
  }

  describe(): string {
    const { version, contexts, skip, strikes } = this.limits;
    const { strike } = this;
    return [
      `Closed while the brain was running: ${formatCounted(strikes, 'time')} on version ${version}`,
      ...Object.entries(contexts).map(
        ([model, tokens]) => `  ${model}: chat memory limited to ${tokens} tokens`,
      ),
      skip.length > 0 && `  not started on its own: ${skip.join(', ')}`,
      strike &&
        `Last time it was closed with ${strike.model} ${strike.brain} (${strike.context} tokens): ${strike.action}`,
    ]
      .filter(Boolean)
      .join('\n');
  }

  #settle({ front, brain = 'off', model, context }: Partial<Run>): BrainStrike | null {
    if (!front || brain === 'off' || !model || !context) return null;
    const { contexts, skip } = this.limits;
    this.limits.strikes++;
    const strike = { model, context, brain };
    if (context <= LEAST_CONTEXT && skip.includes(model)) return { ...strike, action: 'nothing-left' };

    contexts[model] = Math.max(LEAST_CONTEXT, Math.floor(context / 2));
    if (context > LEAST_CONTEXT) return { ...strike, action: 'smaller-memory' };
    skip.push(model);
    return { ...strike, action: 'lighter-brain' };
  }

  #note(change: Partial<Run>): void {
    this.#run = { ...this.#run, ...change };
    this.#marks.set(RUN, JSON.stringify(this.#run));
  }
}
