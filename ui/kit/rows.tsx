// What settings and lists are built from: titled sections, and the kinds of rows in them.

import { type ComponentProps, type ReactNode, useId } from 'react';
import { Switch } from './controls.tsx';
import { Icon, type IconName } from './icon.tsx';
import './rows.css';

interface SectionProps {
  title?: string;
  /** What a screen reader calls it, where another section has the same title. */
  label?: string;
  /** Names the title, for an address that leads here. */
  id?: string;
  /** A small button beside the title. */
  action?: ReactNode;
  /** What is said below the rows. */
  note?: ReactNode;
  /** The rows; without any, only the title and the note are shown. */
  children?: ReactNode;
}

export function Section({ title, label, id, action, note, children }: SectionProps) {
  const ownId = useId();
  const titleId = id ?? ownId;
  return (
    <section className="section" aria-label={label} aria-labelledby={title && !label ? titleId : undefined}>
      {title && (
        <div className="section-head">
          <h2 id={titleId} className="group-title">
            {title}
          </h2>
          {action}
        </div>
      )}
      <div className="group">{children}</div>
      {note && <p className="group-note">{note}</p>}
    </section>
  );
}

/** A section's `action`. Where a page has several, `label` tells a screen reader what is added. */
export function AddButton({ label, onClick }: { label?: string; onClick(): void }) {
  return (
    <button type="button" className="button is-quiet is-small" aria-label={label} onClick={onClick}>
      <Icon name="plus" size={16} /> Add
    </button>
  );
}

export type Tint = 'blue' | 'indigo' | 'purple' | 'red' | 'orange' | 'green' | 'teal' | 'gray';

/** What every row begins with. */
export interface RowWords {
  icon?: IconName;
  tint?: Tint;
  title: ReactNode;
  /** The smaller line below the title. */
  detail?: ReactNode;
}

function Words({ icon, tint = 'gray', title, detail }: RowWords) {
  return (
    <>
      {icon && (
        <span className="row-tile" data-tint={tint}>
          <Icon name={icon} size={19} />
        </span>
      )}
      <span className="row-text">
        <span>{title}</span>
        {detail && <small>{detail}</small>}
      </span>
    </>
  );
}

/** Words, and at their end whatever controls it is given. */
export function Row({ children, ...words }: RowWords & { children?: ReactNode }) {
  return (
    <div className="row">
      <Words {...words} />
      {children}
    </div>
  );
}

/** A quiet sentence where rows would be: what an empty section is for. */
export function NoteRow({ children }: { children: ReactNode }) {
  return <p className="row is-note">{children}</p>;
}

/** Leads to another page, or with `outside` to another site in a new tab. */
export function LinkRow({ href, outside, ...words }: RowWords & { href: string; outside?: boolean }) {
  return (
    <a className="row" href={href} {...(outside && { target: '_blank', rel: 'noreferrer' })}>
      <Words {...words} />
      <Icon name={outside ? 'external' : 'chevron'} size={18} />
    </a>
  );
}

interface ButtonRowProps extends RowWords {
  /** `action` does something at once, `danger` takes something away, `opens` leads to a sheet. */
  kind?: 'action' | 'danger' | 'opens';
  disabled?: boolean;
  onClick(): void;
}

export function ButtonRow({ kind = 'action', disabled, onClick, ...words }: ButtonRowProps) {
  return (
    <button type="button" className={`row is-${kind}`} disabled={disabled} onClick={onClick}>
      <Words {...words} />
      {kind === 'opens' && <Icon name="chevron" size={18} />}
    </button>
  );
}

interface ControlRowProps extends RowWords {
  title: string;
  /** What a screen reader calls the control, where the title won't do. */
  label?: string;
  disabled?: boolean;
}

interface SwitchRowProps extends ControlRowProps {
  checked: boolean;
  onChange(checked: boolean): void;
}

export function SwitchRow({ label, checked, disabled, onChange, ...words }: SwitchRowProps) {
  return (
    <Row {...words}>
      <Switch label={label ?? words.title} checked={checked} disabled={disabled} onChange={onChange} />
    </Row>
  );
}

interface SelectRowProps<Value extends string | number> extends ControlRowProps {
  value: Value;
  options: readonly { value: Value; label: string }[];
  onChange(value: Value): void;
  /** While a choice is being saved no other is taken. Unlike `disabled`, it leaves the focus where it is. */
  busy?: boolean;
  /** More controls, after the list. */
  children?: ReactNode;
}

export function SelectRow<Value extends string | number>(props: SelectRowProps<Value>) {
  const { label, value, options, disabled, busy, onChange, children, ...words } = props;
  return (
    <Row {...words}>
      <select
        className="row-select"
        aria-label={label ?? words.title}
        value={value}
        disabled={disabled}
        aria-disabled={busy}
        onChange={({ target }) => {
          const picked = options[target.selectedIndex];
          if (picked && !busy) onChange(picked.value);
        }}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
      {children}
    </Row>
  );
}

/** A row whose content needs the whole width, and so stands below the title. */
export function TallRow({
  title,
  fieldId,
  children,
}: {
  title: string;
  fieldId: string;
  children: ReactNode;
}) {
  return (
    <div className="row is-tall">
      <label htmlFor={fieldId}>{title}</label>
      {children}
    </div>
  );
}

/** A button at a row's end that is only an icon. */
export function RowButton({
  icon,
  label,
  ...button
}: { icon: IconName; label: string } & ComponentProps<'button'>) {
  return (
    <button type="button" className="icon-button row-button" aria-label={label} title={label} {...button}>
      <Icon name={icon} />
    </button>
  );
}
