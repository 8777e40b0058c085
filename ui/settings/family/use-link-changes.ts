import { useRef } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { useBusy } from '../../kit/actions/use-busy.ts';

export interface LinkChanges {
  busy: boolean;
  change(ask: (newest: FamilyLink) => Promise<FamilyLink>): void;
}

/** One change after the other, each worked out from the link that the last one brought back: rules travel as a whole list. */
export function useLinkChanges(link: FamilyLink, onChange: (link: FamilyLink) => void): LinkChanges {
  const [busy, setBusy] = useBusy();
  const last = useRef<Promise<FamilyLink> | null>(null);

  async function change(ask: (newest: FamilyLink) => Promise<FamilyLink>): Promise<void> {
    const mine = (last.current ?? Promise.resolve(link)).then(async (before) => {
      let newest = before;
      await attempt(async () => {
        newest = await ask(before);
        onChange(newest);
      });
      return newest;
    });
    last.current = mine;
    setBusy(true);
    await mine;
    if (last.current !== mine) return;
    last.current = null;
    setBusy(false);
  }

  return { busy, change };
}
