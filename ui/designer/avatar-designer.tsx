/*
 * Shows a vorl next to the controls that name, shape and dress it. The look and the name belong to
 * the parent: they come in as props, and changes go out through `onChange` and `onName`. Between
 * the look and the rows stands the wardrobe, which also knows what is only being tried on; its
 * `shown` look is the one drawn large. Both tabs work on the same look and wardrobe, so switching
 * between them loses no choice.
 */
import { useEffect, useState } from 'react';
import type { Look } from '../../core/foundation/vocabulary/look.ts';
import { randomLook } from '../avatar/looks.ts';
import { Segmented } from '../kit/controls/segmented.tsx';
import { Icon } from '../kit/icon.tsx';
import { useJustChanged } from '../kit/use-just-changed.ts';
import { BodyRows, ItemRows } from './designer-rows.tsx';
import { GlowingVorl } from './glowing-vorl.tsx';
import { setAccessory } from './look-edits.ts';
import { TryingNotice } from './trying-notice.tsx';
import { useWardrobe } from './use-wardrobe.ts';
import './avatar-designer.css';

interface AvatarDesignerProps {
  look: Look;
  onChange(look: Look): void;
  name: string;
  onName(name: string): void;
  /** For a sheet: one column however wide the window, with a smaller picture. */
  compact?: boolean;
  /** Told whether the vorl shows something that isn't unlocked, and so isn't in the look. */
  onTrying(isTrying: boolean): void;
  canOpenShop?: boolean;
}

const TABS = [
  { value: 'body', label: 'Body' },
  { value: 'items', label: 'Items' },
] as const;

/** Shapes, names and dresses a vorl, which shows itself and likes every change. */
export function AvatarDesigner(props: AvatarDesignerProps) {
  const { look, onChange, name, onName, compact, onTrying, canOpenShop = true } = props;
  const wardrobe = useWardrobe(look, onChange);
  const isTrying = wardrobe.tried.length > 0;
  // The cleanup reports false when the designer closes, so the parent isn't left believing that
  // something is being tried on. It also runs before each repeat, so an `onTrying` that is new on
  // every render would be told false and then the current state each time.
  useEffect(() => {
    onTrying(isTrying);
    return () => onTrying(false);
  }, [isTrying, onTrying]);

  function surpriseMe(): void {
    // The new look goes straight to `onChange` and not through `wardrobe.change`, so the wardrobe
    // has to be told separately to put back what is being tried on.
    wardrobe.putAllBack();
    onChange(surprise(look));
  }

  const [tab, setTab] = useState<'body' | 'items'>('body');
  // These are two different components, so React mounts the rows afresh on each switch of tabs,
  // and each row scrolls to its picked choice again.
  const Rows = tab === 'body' ? BodyRows : ItemRows;
  return (
    <div className={compact ? 'designer is-compact' : 'designer'}>
      <LiveVorl look={wardrobe.shown} />
      <div className="designer-name">
        <input
          value={name}
          placeholder="Name your vorl"
          aria-label="Vorl name"
          maxLength={40}
          autoComplete="off"
          onChange={(event) => onName(event.target.value)}
        />
        <button type="button" className="button is-small" onClick={surpriseMe}>
          <Icon name="dice" size={18} /> Surprise me
        </button>
      </div>
      <div className="designer-controls">
        <Segmented label="What to change" value={tab} options={TABS} onChange={(value) => setTab(value)} />
        <div className="designer-rows">
          <Rows look={look} wardrobe={wardrobe} />
        </div>
        <TryingNotice wardrobe={wardrobe} canOpenShop={canOpenShop} />
      </div>
    </div>
  );
}

const CHEER_MS = 1200;

function LiveVorl({ look }: { look: Look }) {
  // The look is compared as text, so a new object with the same content is no change and brings no
  // cheer.
  const isPleased = useJustChanged(JSON.stringify(look), CHEER_MS);
  return <GlowingVorl look={look} mood={isPleased ? 'happy' : 'idle'} size={168} />;
}

/** A new body; it keeps on what goes with it. */
function surprise(look: Look): Look {
  // The accessory is kept out of the spread so that it goes through `setAccessory`, as a pick in
  // the rows does.
  const { accessory, ...body } = randomLook();
  return setAccessory({ ...look, ...body }, accessory);
}
