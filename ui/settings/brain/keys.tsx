// A service's key in the settings: where it is typed, and once it is there.

import { Row } from '../../kit/rows/rows.tsx';

interface KeyFieldProps {
  id: string;
  label: string;
  placeholder: string;
  value: string;
  onChange(value: string): void;
  /** Said below the field while it holds something that can't be such a key. */
  mistake: string | false;
}

export function KeyField({ id, label, placeholder, value, onChange, mistake }: KeyFieldProps) {
  const isWrong = Boolean(value && mistake);
  return (
    <div>
      <label className="field">
        {label}
        <input
          id={id}
          type="password"
          required
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          placeholder={placeholder}
          aria-describedby={isWrong ? `${id}-mistake` : undefined}
          value={value}
          onChange={({ target }) => onChange(target.value)}
        />
      </label>
      {isWrong && (
        <p id={`${id}-mistake`} className="group-note">
          {mistake}
        </p>
      )}
    </div>
  );
}

interface KeyRowProps {
  title: string;
  source: 'saved' | 'environment';
  /** The one that holds the key when it comes from the environment. */
  variable: string;
  warning: string | false;
  onRemove(): void;
}

export function KeyRow({ title, source, variable, warning, onRemove }: KeyRowProps) {
  const isSaved = source === 'saved';
  const detail = isSaved ? 'Saved on this computer, encrypted.' : `Set where Kelvo runs (${variable}).`;
  return (
    <Row icon="key" title={title} detail={detail} warning={warning}>
      {isSaved && (
        <button type="button" className="button is-small" aria-label={`Remove ${title}`} onClick={onRemove}>
          Remove
        </button>
      )}
    </Row>
  );
}
