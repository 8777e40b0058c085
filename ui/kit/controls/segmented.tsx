/*
 * Draws one button per option and marks the one whose value equals `value`; the choice itself
 * lives with the parent, which hears of a press through `onChange`.
 */
import './segmented.css';

interface SegmentedProps<Value extends string> {
  value: Value;
  /**
   * Values must differ, as they are the React keys too.
   */
  options: readonly { value: Value; label: string }[];
  onChange(value: Value): void;
  label: string;
}

/** One of a few short choices, all in sight. */
export function Segmented<Value extends string>({ value, options, onChange, label }: SegmentedProps<Value>) {
  return (
    <fieldset className="segmented" aria-label={label}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </fieldset>
  );
}
