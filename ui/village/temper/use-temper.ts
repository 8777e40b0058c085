import { useEffect, useState } from 'react';
import { isTone } from '../../../core/foundation/vocabulary/voices.ts';
import { LiveTemper } from './live-temper.ts';
import type { TemperLook } from './temper.ts';

/** One vorl's temper, and a new render whenever its look changes. Whoever uses it has the vorl's id as its key. */
export function useTemper(vorlId: string, tone: string): LiveTemper {
  const [, setLook] = useState<TemperLook>();
  const [temper] = useState((): LiveTemper => new LiveTemper(vorlId, () => setLook(temper.look)));
  useEffect(() => {
    temper.tone = isTone(tone) ? tone : undefined;
  }, [temper, tone]);
  useEffect(() => () => temper.stop(), [temper]);
  return temper;
}

export interface Tempers {
  /** By vorl id; a vorl that was never touched has none. It changes only when one of them does. */
  looks: ReadonlyMap<string, TemperLook>;
  /** For poking, holding and letting go. */
  handle(vorlId: string): LiveTemper | undefined;
}

/** The tempers of several vorls. One that leaves the list is calm when it comes back. */
export function useTempers(vorls: readonly { id: string; tone: string }[]): Tempers {
  const [looks, setLooks] = useState<Tempers['looks']>(new Map());
  const [{ tempers, handle }] = useState(() => {
    const tempers = new Map<string, LiveTemper>();
    return { tempers, handle: (vorlId: string) => tempers.get(vorlId) };
  });

  useEffect(() => {
    const showAll = () => setLooks(new Map([...tempers].map(([id, { look }]) => [id, look])));
    for (const { id, tone } of vorls) {
      const temper = tempers.get(id) ?? new LiveTemper(id, showAll);
      temper.tone = isTone(tone) ? tone : undefined;
      tempers.set(id, temper);
    }
    for (const [id, temper] of tempers) {
      if (vorls.some((vorl) => vorl.id === id)) continue;
      temper.stop();
      tempers.delete(id);
      showAll();
    }
  }, [tempers, vorls]);
  useEffect(
    () => () => {
      for (const temper of tempers.values()) temper.stop();
    },
    [tempers],
  );

  return { looks, handle };
}
