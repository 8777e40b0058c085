import type { ReactNode } from 'react';
import { FormSheet, type FormSheetProps } from './form-sheet.tsx';

/** What the owner is asked before something is taken away: in a sheet, or by a `RemovableRow` in its own place. */
export interface Question {
  /** "Remove Documents?" */
  title: string;
  /** What will be gone, and what stays. */
  lead?: ReactNode;
  /** What the red button says. */
  confirm: string;
  /** What the button before it says, where "Cancel" won't do. */
  cancel?: string;
  /** When it works the question closes; when the core refuses, the question stays and shows why. */
  onConfirm(): Promise<unknown>;
}

type ConfirmSheetProps = Question & Omit<FormSheetProps, 'submit' | 'danger' | 'onSubmit'>;

/** Asks about what is more than one row of a list: a vorl, a group, an account, a link to another device. */
export function ConfirmSheet({ confirm, onConfirm, ...sheet }: ConfirmSheetProps) {
  return <FormSheet {...sheet} danger submit={confirm} onSubmit={onConfirm} />;
}
