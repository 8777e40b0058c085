/*
 * Edits a vorl's tone, voice, instructions and the things it keeps an eye on. Tone and voice are
 * patched as soon as they are picked, instructions wait for their Save button, and
 * responsibilities are patched with each chip added or removed.
 */
import { useState } from 'react';
import { isTone } from '../../../core/foundation/vocabulary/voices.ts';
import { TONE_CHOICES } from '../../designer/tone-choices.ts';
import { ChipField } from '../../kit/controls/chip-field.tsx';
import { SelectRow, TallRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import type { SectionProps } from '../section-props.ts';
import { VoicePicker } from './voice-picker.tsx';
import './personal.css';

const TONES = TONE_CHOICES.map(({ value, title }) => ({ value, label: title }));

export function PersonalitySection(props: SectionProps) {
  // A stored tone that isn't a known one is shown as "warm", but nothing is saved until the owner
  // picks a tone.
  const { vorl, patch } = props;
  return (
    <Section title="Personality">
      <SelectRow
        icon="smile"
        tint="orange"
        title="Tone"
        value={isTone(vorl.tone) ? vorl.tone : 'warm'}
        options={TONES}
        onChange={(tone) => patch({ tone })}
      />
      <VoicePicker vorl={vorl} onChange={(voice) => patch({ voice })} />
      <Instructions {...props} />
      <Responsibilities {...props} />
    </Section>
  );
}

function Instructions({ vorl, patch }: SectionProps) {
  // Null means that nothing is unsaved and the box follows the stored text. An emptied box is a
  // draft too, so the next line uses ?? and not ||, which would bring the old text back.
  const [draft, setDraft] = useState<string | null>(null);
  const text = draft ?? vorl.instructions;

  async function save(): Promise<void> {
    // What was typed while it was being saved stays.
    if (await patch({ instructions: text })) setDraft((typed) => (typed === text ? null : typed));
  }

  return (
    <TallRow title="How you like things done" fieldId="instr">
      <textarea
        id="instr"
        className="instructions"
        value={text}
        placeholder="e.g. Keep messages short. Show me drafts before anything goes out."
        onChange={({ target }) => setDraft(target.value === vorl.instructions ? null : target.value)}
      />
      {text !== vorl.instructions && (
        <div className="actions">
          <button type="button" className="button is-main is-small" onClick={save}>
            Save
          </button>
        </div>
      )}
    </TallRow>
  );
}

function Responsibilities({ vorl, patch }: SectionProps) {
  const [typed, setTyped] = useState('');

  async function add(): Promise<void> {
    const added = typed.trim();
    if (!added) return;
    // The field is cleared before the request, so the next entry can be typed meanwhile. After a
    // failure the text returns only if the field is still empty.
    setTyped('');
    // The new list is built from the responsibilities that patch passes in, not from those of this
    // render. Adding "bills" to "bills" and "post" leaves the two as they were.
    const isAdded = await patch(({ responsibilities }) => ({
      responsibilities: [...new Set([...responsibilities, added])],
    }));
    if (!isAdded) setTyped((next) => next || added);
  }

  // This takes out all equal entries, which fits the chips, as they are drawn without duplicates:
  // "post" stored twice is one chip, and one tap removes both.
  const remove = (gone: string) =>
    patch(({ responsibilities }) => ({ responsibilities: responsibilities.filter((one) => one !== gone) }));

  return (
    <TallRow title="Keeps an eye on" fieldId="responsibility">
      <ChipField
        id="responsibility"
        chips={[...new Set(vorl.responsibilities)]}
        removeLabel={(one) => `Remove ${one}`}
        onRemove={remove}
        onAdd={add}
        value={typed}
        placeholder="Add…"
        aria-label="Add responsibility"
        onChange={(event) => setTyped(event.target.value)}
      />
    </TallRow>
  );
}
