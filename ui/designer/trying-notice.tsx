/*
 * Tells the owner which items are only being tried on, with a button that clears them and, where
 * the shop can be opened, a link to it.
 */
import { nameList } from '../../core/foundation/vocabulary/group-names.ts';
import { Icon } from '../kit/icon.tsx';
import type { Wardrobe } from './use-wardrobe.ts';

/** Says that the vorl shows something that isn't the owner's yet, and how to get it. */
export function TryingNotice({ wardrobe, canOpenShop }: { wardrobe: Wardrobe; canOpenShop: boolean }) {
  const { tried, lockOf, putAllBack } = wardrobe;
  // Undefined when nothing is tried on, which hides the notice. One item shows its own reason from
  // lockOf; two or more share a general sentence.
  const [first] = tried;
  // The status element stays when empty, since screen readers announce text added to an existing
  // live region more reliably.
  return (
    <div role="status">
      {first && (
        <div className="designer-trying">
          <p>
            <strong>
              <Icon name="lock" size={15} /> Trying on {nameList(tried.map(({ name }) => name))}
            </strong>
            {tried.length > 1 ? "These aren't yours yet. " : `${lockOf(first)}. `}
            {canOpenShop
              ? "It's only a preview until you get it in the shop."
              : "It's only a preview. You can get it in the shop once you're set up."}
          </p>
          <div className="actions">
            {canOpenShop && (
              <a className="button is-small" href="#/shop">
                <Icon name="bag" size={16} /> Open the shop
              </a>
            )}
            <button type="button" className="button is-quiet is-small" onClick={putAllBack}>
              Put it back
            </button>
          </div>
        </div>
      )}
    </div>
  );
}
