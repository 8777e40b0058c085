/*
 * Runs the changes to one vorl's look and keeps what is only tried on apart from what is saved.
 * Trying on changes local state at once, while wearing, taking off and unlocking wait in a queue
 * that runs one step at a time. A successful save hands the updated vorl to the caller, puts the
 * item's slot back among the tried ones and raises the cheer count, from which isHappy follows.
 */
import { useRef, useState } from 'react';
import type { ShopItem } from '../../../core/foundation/vocabulary/item-catalogue.ts';
import type { ItemSlot, Look } from '../../../core/foundation/vocabulary/look.ts';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { api } from '../../client/requests/api.ts';
import { settingsApi } from '../../client/requests/vorl-settings.ts';
import { unlockItem } from '../../client/stores/shop-store.ts';
import { putBackSlot, type TryOn, takeOffSlot, tryOnItem, wearItem } from '../../designer/look-edits.ts';
import { errorText } from '../../kit/actions/refusal.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { useJustChanged } from '../../kit/use-just-changed.ts';

const HAPPY_MS = 1400;

export type Dressing = ReturnType<typeof useDressing>;

/** Wearing, unlocking and trying on for a vorl. One step follows the other, so that none undoes the one before. */
export function useDressing(vorlId: string, onSaved: (vorl: Vorl) => void) {
  const [tried, setTried] = useState<TryOn>([]);
  const [busy, setBusy] = useState<ShopItem[]>([]);
  const [cheers, setCheers] = useState(0);
  const lastStep = useRef(Promise.resolve());

  const isTried = (item: ShopItem) => tried.some(({ id }) => id === item.id);
  const isBusy = (item: ShopItem) => busy.some(({ id }) => id === item.id);
  const cheer = () => setCheers((count) => count + 1);

  function inTurn(item: ShopItem, step: () => Promise<void>): void {
    if (isBusy(item)) return;
    setBusy((items) => [...items, item]);
    // The catch comes before the new tail is stored, so a failed step shows its error and the next
    // one still runs. The item stays busy from the click until its step ends, waiting time
    // included.
    lastStep.current = lastStep.current
      .then(step)
      .catch((error) => toast(errorText(error)))
      .finally(() => setBusy((items) => items.filter((one) => one !== item)));
  }

  async function save(item: ShopItem, edit: (look: Look, item: ShopItem) => Look): Promise<void> {
    // The whole look is saved, and another window may have changed it since this one opened.
    const { vorl } = await api.vorl(vorlId);
    onSaved(await settingsApi.updateVorl(vorlId, { look: edit(vorl.look, item) }));
    setTried((items) => putBackSlot(items, item.slot));
    cheer();
    toast('Looking good!');
  }

  return {
    tried,
    isTried,
    isBusy,
    isHappy: useJustChanged(cheers, HAPPY_MS),
    wear: (item: ShopItem) => inTurn(item, () => save(item, wearItem)),
    takeOff: (item: ShopItem) =>
      inTurn(item, () => save(item, (look) => takeOffSlot(look, item.slot as ItemSlot))),
    /** What was tried on stays on. */
    unlock: (item: ShopItem) =>
      inTurn(item, async () => {
        // A failed unlock throws here, so neither the toast nor the save below happens.
        await unlockItem(item.id);
        toast(`${item.name} is yours!`);
        if (isTried(item)) await save(item, wearItem);
      }),
    toggleTry(item: ShopItem): void {
      setTried(isTried(item) ? putBackSlot(tried, item.slot) : tryOnItem(tried, item));
      // Still sees the items from before the line above, so it cheers for putting on, not for
      // putting back.
      if (!isTried(item)) cheer();
    },
    putAllBack: () => setTried([]),
  };
}
