import type { Inline } from './inline-parser.ts';

export type CalloutKind = 'note' | 'tip' | 'important' | 'warning' | 'danger' | 'recommendation';
export type Align = 'left' | 'right' | 'center' | null;

export interface ListItem {
  /** Whether its box is ticked; null for an item without one. */
  task: boolean | null;
  /** "28. Flight to Porto" may be a day, so a number that rises stays. */
  number: number;
  blocks: Block[];
}

/** What a document is made of. */
export type Block =
  | { kind: 'p'; children: Inline[] }
  | { kind: 'heading'; level: 1 | 2 | 3 | 4; children: Inline[]; id: string; text: string }
  | { kind: 'code'; lang: string; text: string }
  | { kind: 'hr' }
  | { kind: 'quote'; blocks: Block[]; callout: { kind: CalloutKind; label: string } | null }
  | { kind: 'list'; ordered: boolean; start: number; loose: boolean; items: ListItem[] }
  | { kind: 'table'; align: Align[]; head: Inline[][]; rows: Inline[][][] }
  /** A picture that stands alone, with its description under it. */
  | { kind: 'figure'; src: string; alt: string };
