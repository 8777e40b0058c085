import type { MouseEvent } from 'react';
import type { ShopItem } from '../../../core/foundation/vocabulary/item-catalogue.ts';
import type { Look } from '../../../core/foundation/vocabulary/look.ts';
import type { ShopEntry } from '../../../core/foundation/vocabulary/play.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { isWorn, previewLook, TIER_NAMES } from '../../designer/look-edits.ts';
import { Icon } from '../../kit/icon.tsx';
import type { Dressing } from './use-dressing.ts';
import './shop-card.css';

interface ShopCardProps {
  entry: ShopEntry;
  /** What the vorl really wears. */
  look: Look;
  /** The village's. */
  level: number;
  dressing: Dressing;
}

/** One item on the vorl, and what can be done with it. */
export function ShopCard({ entry: { item, owned, canUnlock, note }, look, level, dressing }: ShopCardProps) {
  const worn = isWorn(look, item);
  const trying = dressing.isTried(item);
  // A shape is only ever replaced.
  const isFixed = worn && item.slot === 'shape';
  const { words, act } = owned
    ? { words: worn ? 'Take off' : 'Wear', act: worn ? dressing.takeOff : dressing.wear }
    : { words: trying ? 'Put back' : 'Try on', act: dressing.toggleTry };
  // Not `disabled`, which would lose the keyboard its place.
  const waits = dressing.isBusy(item);
  // The second click of a double one would land on the button that undoes the first.
  const once = (action: typeof act) => (click: MouseEvent) => click.detail < 2 && action(item);

  return (
    <li className="shop-card" data-worn={worn || undefined} data-trying={trying || undefined}>
      <button
        type="button"
        className="shop-picture"
        data-slot={item.slot}
        aria-label={`${isFixed ? 'Wearing' : words} ${item.name}`}
        tabIndex={-1}
        disabled={isFixed}
        onClick={once(act)}
      >
        <Avatar look={previewLook(look, item)} size={96} title="" still />
        {(worn || !owned) && (
          <span className="shop-badge">
            <Icon name={worn ? 'check' : 'lock'} size={12} strokeWidth={worn ? 2.8 : 2.4} />
          </span>
        )}
      </button>
      <h3 id={item.id}>{item.name}</h3>
      <span className="shop-tier" data-tier={item.tier}>
        {TIER_NAMES[item.tier]}
      </span>
      <p>{item.description}</p>
      <div className="shop-buttons">
        {/* One button from "Unlock" to "Wear", so that the keyboard keeps its place. */}
        <button
          type="button"
          className={`button is-small ${canUnlock || (owned && !worn) ? 'is-main' : ''}`}
          aria-describedby={item.id}
          aria-disabled={(owned || canUnlock) && waits}
          disabled={isFixed}
          onClick={once(canUnlock ? dressing.unlock : act)}
        >
          {isFixed && <Icon name="check" size={14} strokeWidth={2.4} />}
          {canUnlock ? unlockLabel(item, level) : isFixed ? 'Wearing' : words}
        </button>
        {canUnlock && (
          <button
            type="button"
            className="button is-small is-quiet"
            aria-describedby={item.id}
            onClick={once(act)}
          >
            {words}
          </button>
        )}
        {note && <small>{note}</small>}
      </div>
    </li>
  );
}

/** Names the price where there is one to pay. */
function unlockLabel({ earn }: ShopItem, level: number): string {
  const isFree = !earn?.sparkles || (earn.level !== undefined && level >= earn.level);
  return isFree ? 'Unlock' : `Unlock · ${earn.sparkles} sparkles`;
}
