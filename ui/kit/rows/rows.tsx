// The kinds of rows that settings and lists are built from. They stand in a `Section`.

import { type ComponentProps, type ReactElement, type ReactNode, useId } from 'react';
import { ErrorLine } from '../actions/error-line.tsx';
import { Switch } from '../controls/switch.tsx';
import { AS_TYPED } from '../device/keyboard.ts';
import { Icon, type IconName } from '../icon.tsx';
import './rows.css';

export type Tint = 'blue' | 'indigo' | 'purple' | 'red' | 'orange' | 'green' | 'teal' | 'gray';

/** What every row begins with. */
export interface RowWords {
  /** One of the set on a tile in its `tint`, or a tile of its own. */
  icon?: IconName | ReactElement;
  tint?: Tint;
  title: ReactNode;
  /** The smaller line below the title. */
  detail?: ReactNode;
  /** What needs the owner's attention, below that. */
  warning?: string | false;
  /** What has failed, below that. */
  error?: string | null;
}

function Words({ icon, tint = 'gray', title, detail, warning, error }: RowWords) {
  return (
    <>
      {icon && (
        <span className="row-tile" data-tint={typeof icon === 'string' ? tint : undefined}>
          {typeof icon === 'string' ? <Icon name={icon} size={19} /> : icon}
        </span>
      )}
      <span className="row-text">
        <span>{title}</span>
        {(detail || warning || error) && (
          <small>
            {detail}
            {warning && (
              <span className="toned" data-tone="orange">
                {warning}
              </span>
            )}
            {error && (
              <span className="error" role="alert">
                {error}
              </span>
            )}
          </small>
        )}
      </span>
    </>
  );
}

export interface RowProps extends RowWords {
  /** The words lead there, and the controls beside them stay controls. */
  href?: string;
  /** The same for a sheet. */
  onOpen?(): void;
  /** Its controls are wide: where they would squeeze the words, they stand below them. */
  wraps?: boolean;
  children?: ReactNode;
}

/** Words, and at their end whatever controls it is given. */
export function Row({ href, onOpen, wraps, children, ...words }: RowProps) {
  const Opener = href ? 'a' : 'button';
  return (
    <div className={wraps ? 'row is-wrapping' : 'row'}>
      {href || onOpen ? (
        <Opener className="row-opener" {...(href ? { href } : { type: 'button' as const, onClick: onOpen })}>
          <Words {...words} />
        </Opener>
      ) : (
        <Words {...words} />
      )}
      {wraps ? <div className="row-controls">{children}</div> : children}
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

interface RowSelectProps<Value extends string | number> {
  label: string;
  disabled?: boolean;
  value: Value;
  options: readonly { value: Value; label: string }[];
  onChange(value: Value): void;
  /** While a choice is being saved no other is taken. Unlike `disabled`, it leaves the focus where it is. */
  busy?: boolean;
}

/** A list to choose from at a row's end. */
export function RowSelect<Value extends string | number>(props: RowSelectProps<Value>) {
  const { label, value, options, disabled, busy, onChange } = props;
  return (
    <select
      className="row-select"
      aria-label={label}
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
  );
}

type SelectRowProps<Value extends string | number> = ControlRowProps &
  Omit<RowSelectProps<Value>, 'label'> & {
    /** More controls, after the list. */
    children?: ReactNode;
  };

export function SelectRow<Value extends string | number>(props: SelectRowProps<Value>) {
  const { label, value, options, disabled, busy, onChange, children, ...words } = props;
  const list = { value, options, disabled, busy, onChange };
  return (
    <Row {...words}>
      <RowSelect label={label ?? words.title} {...list} />
      {children}
    </Row>
  );
}

interface TallRowProps {
  title: string;
  /** The field that the title names. */
  fieldId?: string;
  detail?: ReactNode;
  children: ReactNode;
}

/** A row whose content needs the whole width, and so stands below the title. */
export function TallRow({ title, fieldId, detail, children }: TallRowProps) {
  return (
    <div className="row is-tall">
      <span className="row-text">
        {fieldId ? <label htmlFor={fieldId}>{title}</label> : title}
        {detail && <small>{detail}</small>}
      </span>
      {children}
    </div>
  );
}

interface FieldRowProps extends Omit<ComponentProps<'input'>, 'onSubmit'> {
  title: string;
  /** What the button beside the field says. */
  submit: string;
  /** False keeps the button disabled. */
  ready: boolean;
  onSubmit(): void;
  /** What helps with typing, below the field. */
  hint?: string;
  /** Why the core didn't take it. */
  refusal?: string | null;
  /** More ways to the same end, below all that. */
  children?: ReactNode;
}

/** One thing to type, like a path or an address, and the button that sends it. */
export function FieldRow({
  title,
  submit,
  ready,
  onSubmit,
  hint,
  refusal,
  children,
  ...input
}: FieldRowProps) {
  const id = useId();
  return (
    <TallRow title={title} fieldId={id}>
      <form
        className="row-field"
        onSubmit={(event) => {
          event.preventDefault();
          onSubmit();
        }}
      >
        <input id={id} aria-describedby={hint && `${id}-hint`} {...AS_TYPED} {...input} />
        <button type="submit" className="button is-main" disabled={!ready}>
          {submit}
        </button>
      </form>
      <ErrorLine>{refusal}</ErrorLine>
      {hint && (
        <small id={`${id}-hint`} className="row-hint">
          {hint}
        </small>
      )}
      {children}
    </TallRow>
  );
}

/** Why what the row above tried has failed. Without words it draws nothing. */
export function ErrorRow({ children }: { children: ReactNode }) {
  if (!children) return null;
  return (
    <div className="row">
      <ErrorLine>{children}</ErrorLine>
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
