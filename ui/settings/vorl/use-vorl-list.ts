import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { useAction } from '../../kit/actions/use-action.ts';

export type VorlList<Item> = ReturnType<typeof useVorlList<Item>>;

/** One of a vorl's lists, such as its rules. It is read again whenever it may have changed, here or elsewhere. */
export function useVorlList<Item>(
  { vorl, version, connected }: LiveVorl,
  list: (vorlId: string) => Promise<Item[]>,
  /** It is read again when this changes, too. */
  part = '',
) {
  const reason = `${version} ${connected} ${part}`;
  const { answer, setAnswer, problem, refresh } = useAnswer(() => list(vorl.id), reason);
  const { busy, run } = useAction();
  async function save(work: () => Promise<unknown>): Promise<void> {
    await work();
    setAnswer(await list(vorl.id));
  }

  return {
    items: answer ?? [],
    isLoaded: answer !== null,
    problem,
    refresh,
    /** From a change until the list shows it, so that no second one builds on the old list. */
    busy,
    change: (work: () => Promise<unknown>, told?: string) => run(() => save(work), told),
    /** A change that its asker waits for, and tells about when it is refused. */
    save,
  };
}
