/*
 * Draws shared building blocks for screens: a sheet in a modal, a page frame, a switch, a row of
 * choices, and what stands in for missing content. None of them keeps state of its own: values
 * come in through props and presses go out through callbacks, so a control changes only when its
 * parent passes a new value.
 */
import { type ReactNode, useId } from 'react';
import { Icon } from './icon.tsx';
import { Modal } from './modal.tsx';
import './controls.css';

interface SheetProps {
  title: string;
  onClose(): void;
  /** A control beside the close button. */
  action?: ReactNode;
  children: ReactNode;
}

/**
 * `onClose` is handed to the modal and to the close button, so both end in the same handler of the
 * parent.
 */
export function Sheet({ title, onClose, action, children }: SheetProps) {
  // A generated id keeps the title's tie to the modal unique when several sheets are on the page.
  const titleId = useId();
  return (
    <Modal className="sheet" aria-labelledby={titleId} onClose={onClose}>
      <div className="sheet-head">
        <h2 id={titleId}>{title}</h2>
        {action}
        <button type="button" className="icon-button sheet-close" aria-label="Close" onClick={onClose}>
          <Icon name="x" size={18} />
        </button>
      </div>
      <div className="sheet-body">{children}</div>
    </Modal>
  );
}

interface PageProps {
  title: string;
  subtitle?: ReactNode;
  actions?: ReactNode;
  children: ReactNode;
}

export function Page({ title, subtitle, actions, children }: PageProps) {
  return (
    <div className="page">
      <header className="page-head">
        <div>
          <h1>{title}</h1>
          {subtitle && <p>{subtitle}</p>}
        </div>
        {actions && <div className="actions">{actions}</div>}
      </header>
      {children}
    </div>
  );
}

interface SwitchProps {
  checked: boolean;
  onChange(checked: boolean): void;
  label: string;
  disabled?: boolean;
}

/**
 * With `checked` false a press calls `onChange(true)`.
 */
export function Switch({ checked, onChange, label, disabled }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      className="switch"
      aria-checked={checked}
      aria-label={label}
      disabled={disabled}
      onClick={() => onChange(!checked)}
    />
  );
}

interface SegmentedProps<Value extends string> {
  value: Value;
  options: readonly { value: Value; label: string }[];
  onChange(value: Value): void;
  label: string;
}

/**
 * Pressing the option that is already chosen calls `onChange` again with the same value.
 */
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

interface EmptyStateProps {
  art: ReactNode;
  title: string;
  /** `h1` where it stands in place of a whole screen. */
  heading?: 'h1' | 'h2';
  children?: ReactNode;
}

/**
 * The capital in `Heading` matters: JSX takes a lowercase name for an HTML tag.
 */
export function EmptyState({ art, title, heading: Heading = 'h2', children }: EmptyStateProps) {
  return (
    <div className="empty-state">
      {art}
      <Heading>{title}</Heading>
      {children && <p>{children}</p>}
    </div>
  );
}

/** Stands in the middle of what isn't here yet. */
export function Loading() {
  return (
    <div className="loading">
      <Spinner />
    </div>
  );
}

/**
 * The span is empty, so `label` is all that a screen reader has to say.
 */
export function Spinner({ label = 'Loading' }: { label?: string }) {
  return <span className="spinner" role="progressbar" aria-label={label} />;
}
