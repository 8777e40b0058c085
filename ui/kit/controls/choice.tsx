import type { ReactNode } from 'react';
import './choice.css';

interface ChoiceProps {
  name: string;
  picked: boolean;
  onPick(): void;
  className?: string;
  title?: string;
  /** What a screen reader says in place of the content. */
  label?: string;
  children?: ReactNode;
}

/** One of several in a `fieldset`, shown by whatever it holds. The arrow keys go from one to the next. */
export function Choice({ name, picked, onPick, className = '', title, label, children }: ChoiceProps) {
  return (
    <label className={`choice ${className}`} title={title}>
      <input
        type="radio"
        className="for-screen-readers"
        name={name}
        checked={picked}
        aria-label={label}
        onChange={onPick}
      />
      {children}
    </label>
  );
}
