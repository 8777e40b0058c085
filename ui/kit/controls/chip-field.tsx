import type { ComponentProps } from 'react';
import { Icon } from '../icon.tsx';
import './chip-field.css';

interface ChipFieldProps extends ComponentProps<'input'> {
  chips: string[];
  /** What a screen reader calls the button that removes a chip. */
  removeLabel(chip: string): string;
  busy?: boolean;
  onRemove(chip: string): void;
  /** Enter was pressed in the field. */
  onAdd(): void;
}

/** A short list of words, each removable, and after them the field for another. */
export function ChipField({ chips, removeLabel, busy, onRemove, onAdd, ...input }: ChipFieldProps) {
  return (
    <form
      className="chips chip-field"
      onSubmit={(event) => {
        event.preventDefault();
        if (!busy) onAdd();
      }}
    >
      {chips.map((chip) => (
        <span key={chip}>
          {chip}
          <button
            type="button"
            className="icon-button"
            aria-label={removeLabel(chip)}
            disabled={busy}
            onClick={() => onRemove(chip)}
          >
            <Icon name="x" size={14} />
          </button>
        </span>
      ))}
      <input autoComplete="off" enterKeyHint="done" {...input} />
    </form>
  );
}
