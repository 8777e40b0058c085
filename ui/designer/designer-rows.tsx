// The designer's choices: a row for each part of the body, and for each place to wear something.

import { CATALOG } from '../../core/foundation/vocabulary/item-catalogue.ts';
import { ITEM_SLOTS, type ItemSlot, type Look, VORL_SHAPES } from '../../core/foundation/vocabulary/look.ts';
import { Avatar } from '../avatar/avatar.tsx';
import { shapeOf } from '../avatar/body/body-shapes.tsx';
import { PALETTE } from '../avatar/colors.ts';
import { Choice } from '../kit/controls/choice.tsx';
import { Icon } from '../kit/icon.tsx';
import { ACCESSORY_CHOICES, EYE_CHOICES, GLASSES_CHOICES, SHAPE_NAMES } from './choices.ts';
import { accessorySlot, isWorn, previewLook, SLOT_TITLES, setAccessory, takeOffSlot } from './look-edits.ts';
import type { Wardrobe } from './use-wardrobe.ts';

interface RowsProps {
  look: Look;
  wardrobe: Wardrobe;
}

/**
 * `as const` keeps each entry a pair of shape and name; without it the entries would be plain
 * arrays, which `part` doesn't accept.
 */
const SHAPE_CHOICES = VORL_SHAPES.map((shape) => [shape, SHAPE_NAMES[shape]] as const);

/** Shades would hide the very eyes that are to be chosen. */
const withoutGlasses = (choice: DesignerChoice): DesignerChoice => ({
  ...choice,
  picture: { ...choice.picture, glasses: 'none' },
});

export function BodyRows({ look, wardrobe }: RowsProps) {
  // For the pictures only: without items the part to be chosen is easier to compare. Picks start
  // from the full `look`, so worn items aren't lost.
  const bare = { ...look, items: undefined };
  // Makes the choices of one row by using `change` twice. For the eyes `wink`, the picture is the
  // bare look with winking eyes, while picking hands the wardrobe the full look with them.
  const part = <Word extends string>(
    choices: readonly (readonly [Word, string])[],
    worn: Word,
    change: (look: Look, word: Word) => Look,
    slotOf: (word: Word) => ItemSlot | null = () => null,
  ): DesignerChoice[] =>
    choices.map(([word, label]) => ({
      label,
      picture: change(bare, word),
      // Only accessories take up a slot; for shape, eyes and glasses `slotOf` answers null.
      onPick: () => wardrobe.change(change(look, word), slotOf(word)),
      picked: word === worn,
    }));

  return (
    <>
      <DesignerRow
        title="Shape"
        choices={part(SHAPE_CHOICES, look.shape, (look, shape) => ({ ...look, shape }))}
      />
      <ColorRow look={look} wardrobe={wardrobe} />
      <DesignerRow
        title="Eyes"
        closeUp
        choices={part(EYE_CHOICES, look.eyes, (look, eyes) => ({ ...look, eyes })).map(withoutGlasses)}
      />
      <DesignerRow
        title="Glasses"
        closeUp
        choices={part(GLASSES_CHOICES, look.glasses, (look, glasses) => ({ ...look, glasses }))}
      />
      <DesignerRow
        title="Accessory"
        choices={part(ACCESSORY_CHOICES, look.accessory, setAccessory, accessorySlot)}
      />
    </>
  );
}

/**
 * Only the look's color is put in capitals, so the palette has to be written in them: `#ffaa00` in
 * a look matches `#FFAA00` here. A color outside the palette leaves nothing picked.
 */
function ColorRow({ look, wardrobe }: RowsProps) {
  return (
    <fieldset className="designer-row">
      <legend>Color</legend>
      <div ref={showPicked} className="designer-options">
        {PALETTE.map(({ name, hex }) => (
          <Choice
            key={hex}
            name="Color"
            label={name}
            className="designer-color"
            picked={look.color.toUpperCase() === hex}
            onPick={() => wardrobe.change({ ...look, color: hex }, null)}
          >
            <span style={{ background: hex }} />
          </Choice>
        ))}
      </div>
    </fieldset>
  );
}

const itemsFor = (slot: ItemSlot) => CATALOG.filter((item) => item.slot === slot);

/**
 * What is picked is read from `shown`, so an item that is only tried on is marked too, while the
 * pictures start from `look`.
 */
export function ItemRows({ look, wardrobe }: RowsProps) {
  const { shown, lockOf, pick, change } = wardrobe;
  // The accessory goes as well, since accessories also belong to slots.
  const bare: Look = { ...look, items: undefined, accessory: 'none' };
  return ITEM_SLOTS.map((slot) => (
    <DesignerRow
      key={slot}
      title={SLOT_TITLES[slot]}
      choices={[
        {
          label: 'None',
          picture: bare,
          // `takeOffSlot` works on `look`, which doesn't hold what is only tried on; the slot is
          // passed along to tell the wardrobe which place is meant.
          onPick: () => change(takeOffSlot(look, slot), slot),
          picked: !shown.items?.[slot],
        },
        ...itemsFor(slot).map((item) => ({
          label: item.name,
          hint: item.description,
          picture: previewLook(look, item),
          picked: isWorn(shown, item),
          lock: lockOf(item),
          // The row hands over the item whether or not it is locked, and leaves it to the wardrobe
          // what becomes of it.
          onPick: () => pick(item),
        })),
      ]}
    />
  ));
}

interface DesignerChoice {
  label: string;
  hint?: string;
  picture: Look;
  picked: boolean;
  /** Why it can only be tried on. */
  lock?: string | null;
  onPick(): void;
}

interface DesignerRowProps {
  title: string;
  choices: DesignerChoice[];
  /** Shows only the faces, large enough to tell them apart. */
  closeUp?: boolean;
}

/**
 * The title also names the group of choices. For a choice `Crown` with the lock `Level 5`, the
 * tooltip is `Crown: Level 5` and the spoken label `Crown, locked: Level 5`; without a lock the
 * tooltip is the hint and the visible text serves as the label.
 */
function DesignerRow({ title, choices, closeUp }: DesignerRowProps) {
  return (
    <fieldset className="designer-row">
      <legend>{title}</legend>
      <div ref={showPicked} className="designer-options">
        {choices.map(({ label, hint, picture, picked, lock, onPick }) => (
          <Choice
            key={label}
            name={title}
            title={lock ? `${label}: ${lock}` : hint}
            label={lock ? `${label}, locked: ${lock}` : undefined}
            className="designer-option"
            picked={picked}
            onPick={onPick}
          >
            <span aria-hidden="true">
              {closeUp ? <CloseUp look={picture} /> : <Avatar look={picture} size={52} still />}
            </span>
            {label}
            {lock && <Icon name="lock" className="designer-lock" size={14} strokeWidth={2.2} />}
          </Choice>
        ))}
      </div>
    </fieldset>
  );
}

/** Opens a long row at what is worn. */
function showPicked(row: HTMLElement | null): void {
  // As a ref this runs when the row appears, and with null when it goes. Being the same function
  // on every render, it doesn't run after a pick, so the row stays still under the pointer.
  const picked = row?.querySelector(':checked')?.closest('label');
  if (!row || !picked) return;
  const [whole, part] = [row.getBoundingClientRect(), picked.getBoundingClientRect()];
  // Brings the middle of the choice to the middle of the row. With the row at 100 and 300 wide,
  // and the choice at 400 and 60 wide, the middles are 250 and 430, so it scrolls 180 further. The
  // browser stops at either end of the row.
  row.scrollLeft += part.left + part.width / 2 - (whole.left + whole.width / 2);
}

function CloseUp({ look }: { look: Look }) {
  // Percentages in `translate` count from the avatar's own size, so the shift fits any `size`. A
  // face at 50 and 48 gives `-50% -50%`, half the avatar to the left and up.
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
