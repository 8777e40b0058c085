import { useState } from 'react';
import { CATALOG } from '../../core/foundation/vocabulary/item-catalogue.ts';
import { ITEM_SLOTS, type ItemSlot, type Look, VORL_SHAPES } from '../../core/foundation/vocabulary/look.ts';
import { Avatar } from '../avatar/avatar.tsx';
import { shapeOf } from '../avatar/body-shapes.tsx';
import { PALETTE } from '../avatar/colors.ts';
import { randomLook } from '../avatar/looks.ts';
import { useJustChanged } from '../client/live/use-just-changed.ts';
import { Choice } from '../kit/choice.tsx';
import { Segmented } from '../kit/controls.tsx';
import { Icon } from '../kit/icon.tsx';
import { ACCESSORY_CHOICES, EYE_CHOICES, GLASSES_CHOICES, SHAPE_NAMES } from './choices.ts';
import { GlowingVorl } from './glowing-vorl.tsx';
import { isWorn, SLOT_TITLES, setAccessory, takeOffSlot, wearItem } from './look-edits.ts';
import './avatar-designer.css';

interface LookProps {
  look: Look;
  onChange(look: Look): void;
}

interface AvatarDesignerProps extends LookProps {
  name: string;
  onName(name: string): void;
  /** For a sheet: one column however wide the window, with a smaller picture. */
  compact?: boolean;
}

const TABS = [
  { value: 'body', label: 'Body' },
  { value: 'items', label: 'Items' },
] as const;

/** Shapes, names and dresses a vorl, which shows itself and likes every change. */
export function AvatarDesigner({ look, onChange, name, onName, compact }: AvatarDesignerProps) {
  const [tab, setTab] = useState<'body' | 'items'>('body');
  const Rows = tab === 'body' ? BodyRows : ItemRows;
  return (
    <div className={compact ? 'designer is-compact' : 'designer'}>
      <LiveVorl look={look} />
      <div className="designer-name">
        <input
          value={name}
          placeholder="Name your vorl"
          aria-label="Vorl name"
          maxLength={40}
          autoComplete="off"
          onChange={(event) => onName(event.target.value)}
        />
        <button type="button" className="button is-small" onClick={() => onChange(surprise(look))}>
          <Icon name="dice" size={18} /> Surprise me
        </button>
      </div>
      <div className="designer-controls">
        <Segmented label="What to change" value={tab} options={TABS} onChange={(value) => setTab(value)} />
        <div className="designer-rows">
          <Rows look={look} onChange={onChange} />
        </div>
      </div>
    </div>
  );
}

const CHEER_MS = 1200;

function LiveVorl({ look }: { look: Look }) {
  const isPleased = useJustChanged(look, CHEER_MS);
  return <GlowingVorl look={look} mood={isPleased ? 'happy' : 'idle'} size={168} />;
}

/** A new body; it keeps on what goes with it. */
function surprise(look: Look): Look {
  const { accessory, ...body } = randomLook();
  return setAccessory({ ...look, ...body }, accessory);
}

const SHAPE_CHOICES = VORL_SHAPES.map((shape) => [shape, SHAPE_NAMES[shape]] as const);

/** Shades would hide the very eyes that are to be chosen. */
const withoutGlasses = (choice: DesignerChoice): DesignerChoice => ({
  ...choice,
  picture: { ...choice.picture, glasses: 'none' },
});

function BodyRows({ look, onChange }: LookProps) {
  const bare = { ...look, items: undefined };
  const part = <Word extends string>(
    choices: readonly (readonly [Word, string])[],
    worn: Word,
    change: (look: Look, word: Word) => Look,
  ): DesignerChoice[] =>
    choices.map(([word, label]) => ({
      label,
      picture: change(bare, word),
      next: change(look, word),
      picked: word === worn,
    }));

  return (
    <>
      <DesignerRow
        title="Shape"
        choices={part(SHAPE_CHOICES, look.shape, (look, shape) => ({ ...look, shape }))}
        onChange={onChange}
      />
      <ColorRow look={look} onChange={onChange} />
      <DesignerRow
        title="Eyes"
        closeUp
        choices={part(EYE_CHOICES, look.eyes, (look, eyes) => ({ ...look, eyes })).map(withoutGlasses)}
        onChange={onChange}
      />
      <DesignerRow
        title="Glasses"
        closeUp
        choices={part(GLASSES_CHOICES, look.glasses, (look, glasses) => ({ ...look, glasses }))}
        onChange={onChange}
      />
      <DesignerRow
        title="Accessory"
        choices={part(ACCESSORY_CHOICES, look.accessory, setAccessory)}
        onChange={onChange}
      />
    </>
  );
}

function ColorRow({ look, onChange }: LookProps) {
  return (
    <fieldset className="designer-row">
      <legend>Color</legend>
      <div className="designer-options">
        {PALETTE.map(({ name, hex }) => (
          <Choice
            key={hex}
            name="Color"
            label={name}
            className="designer-color"
            picked={look.color.toUpperCase() === hex}
            onPick={() => onChange({ ...look, color: hex })}
          >
            <span style={{ background: hex }} />
          </Choice>
        ))}
      </div>
    </fieldset>
  );
}

const itemsFor = (slot: ItemSlot) => CATALOG.filter((item) => item.slot === slot && item.tier === 'free');

function ItemRows({ look, onChange }: LookProps) {
  const bare: Look = { ...look, items: undefined, accessory: 'none' };
  return ITEM_SLOTS.map((slot) => (
    <DesignerRow
      key={slot}
      title={SLOT_TITLES[slot]}
      choices={[
        { label: 'None', picture: bare, next: takeOffSlot(look, slot), picked: !look.items?.[slot] },
        ...itemsFor(slot).map((item) => ({
          label: item.name,
          hint: item.description,
          picture: wearItem(bare, item),
          next: wearItem(look, item),
          picked: isWorn(look, item),
        })),
      ]}
      onChange={onChange}
    />
  ));
}

interface DesignerChoice {
  label: string;
  hint?: string;
  picture: Look;
  /** The look once it is picked. */
  next: Look;
  picked: boolean;
}

interface DesignerRowProps {
  title: string;
  choices: DesignerChoice[];
  /** Shows only the faces, large enough to tell them apart. */
  closeUp?: boolean;
  onChange(look: Look): void;
}

function DesignerRow({ title, choices, closeUp, onChange }: DesignerRowProps) {
  return (
    <fieldset className="designer-row">
      <legend>{title}</legend>
      <div className="designer-options">
        {choices.map(({ label, hint, picture, next, picked }) => (
          <Choice
            key={label}
            name={title}
            title={hint}
            className="designer-option"
            picked={picked}
            onPick={() => onChange(next)}
          >
            <span aria-hidden="true">
              {closeUp ? <CloseUp look={picture} /> : <Avatar look={picture} size={52} still />}
            </span>
            {label}
          </Choice>
        ))}
      </div>
    </fieldset>
  );
}

function CloseUp({ look }: { look: Look }) {
  const { faceX, faceY } = shapeOf(look.shape);
  return (
    <span className="designer-close-up">
      <Avatar
        look={{ ...look, accessory: 'none' }}
        size={116}
        style={{ translate: `${-faceX}% ${-faceY - 2}%` }}
        still
      />
    </span>
  );
}
