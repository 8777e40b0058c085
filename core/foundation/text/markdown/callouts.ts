/*
 * Decides whether a parsed quote is a callout, and of which kind. `quoteOrCallout` looks only at
 * the first paragraph: `readOpening` seeks a bold label, a marker like "[!NOTE]" or a plain label
 * with a colon, and returns the callout with what is left of that paragraph. A quote whose opening
 * isn't known keeps its blocks as they are.
 */
import type { Block, CalloutKind } from './blocks.ts';
import { type Inline, inlineText } from './inline-parser.ts';

type Quote = Extract<Block, { kind: 'quote' }>;

const MARKERS: Record<string, Quote['callout']> = {
  note: { kind: 'note', label: 'Note' },
  tip: { kind: 'tip', label: 'Tip' },
  important: { kind: 'important', label: 'Important' },
  warning: { kind: 'warning', label: 'Warning' },
  caution: { kind: 'danger', label: 'Caution' },
};

const LABELS: Record<CalloutKind, string[]> = {
  note: ['note', 'notes', 'info', 'fyi', 'context', 'reminder'],
  tip: ['tip', 'tips', 'pro tip', 'hint', 'heads-up', 'heads up', 'headsup'],
  warning: ['warning', 'caution', 'careful', 'be careful', 'watch out', 'beware'],
  danger: ['danger', 'risk', 'risks', 'avoid'],
  important: [
    ...['important', 'key point', 'key points', 'key takeaway', 'key takeaways', 'takeaway', 'takeaways'],
    ...['bottom line', 'summary', 'tl;dr', 'tldr', 'verdict', 'in short', 'the short version'],
  ],
  recommendation: [
    ...['recommendation', 'recommendations', 'my recommendation', 'our recommendation'],
    ...['next step', 'next steps', 'our pick', 'top pick', 'best pick'],
  ],
};

/**
 * Turned round for the lookup; a label has to stand in one list only, as a later kind would
 * replace an earlier one.
 */
const KIND_BY_LABEL = new Map(
  Object.entries(LABELS).flatMap(([kind, labels]) => labels.map((label) => [label, kind as CalloutKind])),
);

/** A quote that opens with a marker or a known label is a callout, and loses that opening. */
export function quoteOrCallout(blocks: Block[]): Quote {
  const [first, ...rest] = blocks;
  const opening = first?.kind === 'p' ? readOpening(first.children) : null;
  if (!opening) return { kind: 'quote', blocks, callout: null };
  const { callout, children } = opening;
  // An opening that was all of its paragraph leaves no empty one behind: "**Summary**" above a
  // list gives just the list.
  return { kind: 'quote', callout, blocks: children.length > 0 ? [{ kind: 'p', children }, ...rest] : rest };
}

function readOpening(line: Inline[]): { callout: Quote['callout']; children: Inline[] } | null {
  const [first, second, ...rest] = line;
  if (first?.kind === 'strong') {
    const callout = labelled(inlineText(first.children).trim().replace(/:$/, ''));
    if (!callout) return null;
    if (second?.kind !== 'text') return { callout, children: line.slice(1) };
    return { callout, children: withText(second.text.replace(/^\s*:?\s*/, ''), rest) };
  }
  if (first?.kind !== 'text') return null;

  const [marker, name = ''] = /^\[!(note|tip|important|warning|caution)\]\s*/i.exec(first.text) ?? [];
  const marked = MARKERS[name.toLowerCase()];
  if (marker && marked) {
    const text = first.text.slice(marker.length);
    // A marker alone on its line takes the line break along, or the callout would begin with it.
    const isAlone = !text && second?.kind === 'br';
    return { callout: marked, children: isAlone ? rest : withText(text, line.slice(1)) };
  }
  // A label has 2 to 25 characters and a space after its colon, so "Note:x" is none.
  const [opening, label = ''] = /^([a-z][a-z ;]{1,24}?) *:\s+/i.exec(first.text) ?? [];
  const callout = opening && labelled(label);
  return callout ? { callout, children: withText(first.text.slice(opening.length), line.slice(1)) } : null;
}

/**
 * Looked up in lower case but shown as written, so "TIP" stays "TIP".
 */
function labelled(label: string): Quote['callout'] {
  const kind = KIND_BY_LABEL.get(label.trim().toLowerCase());
  return kind ? { kind, label: label.trim() } : null;
}

const withText = (text: string, rest: Inline[]): Inline[] =>
  text ? [{ kind: 'text', text }, ...rest] : rest;
