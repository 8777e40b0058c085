// A mail as an approval shows it: the vorl's mail tools write it as one text, and the page reads that text again.

const LABELS = ['From', 'To', 'Cc', 'Subject', 'Replying to', 'I read', 'If you agree'] as const;
const NOTE_LABEL = 'Heads up' as const;

export interface PreviewedMail {
  headers: { label: (typeof LABELS)[number]; value: string }[];
  /** What to look out for before it goes. */
  notes: string[];
  body: string;
  /** Says that the body goes on, when it was cut. */
  more: string | null;
  /** Says that private details are hidden here. */
  hidden: string | null;
}

/** Headers and notes are one line each. */
export function writeMailPreview(mail: Pick<PreviewedMail, 'headers' | 'notes' | 'body'>): string {
  const notes = mail.notes.map((value) => ({ label: NOTE_LABEL, value }));
  const head = [...mail.headers, ...notes].map(({ label, value }) => `${label}: ${value}`);
  return [...head, '', mail.body].join('\n');
}

/** Ends a text of an approval, a mail or another, in which private details were blanked out. */
export const hiddenNote = (verb: 'sent' | 'used'): string =>
  `\n\n(Details that look private are hidden here. They are ${verb} as written.)`;

const HIDDEN = hiddenNote('sent');
const MORE = /…and [\d,]+ more characters \(all of it will be sent\)\.$/;

/** Without the letters that it answers, which somebody else wrote. */
export const withoutLetter = (preview: string): string =>
  preview.replace(/^(?:I read:|They wrote:|>) .*/gm, '');

export const isMailPreview = (text: string): boolean => text.startsWith(`${LABELS[0]}: `);

/** A text of any other form is all body. */
export function readMailPreview(text: string): PreviewedMail {
  const isHidden = text.endsWith(HIDDEN);
  const mail = isHidden ? text.slice(0, -HIDDEN.length) : text;
  const blank = mail.indexOf('\n\n');
  const head = (blank < 0 ? mail : mail.slice(0, blank)).split('\n');
  const rest = blank < 0 ? '' : mail.slice(blank + 2);

  const lines = head.flatMap(readHeadLine);
  const headers = lines.flatMap(({ label, value }) => (label === NOTE_LABEL ? [] : { label, value }));
  const has = (wanted: string) => headers.some(({ label }) => label === wanted);
  if (lines.length < head.length || !has('From') || !has('To')) {
    return { headers: [], notes: [], body: text, more: null, hidden: null };
  }

  const more = MORE.exec(rest);
  return {
    headers,
    notes: lines.flatMap(({ label, value }) => (label === NOTE_LABEL ? value : [])),
    body: more ? rest.slice(0, more.index).trimEnd() : rest,
    more: more?.[0] ?? null,
    hidden: isHidden ? HIDDEN.trim() : null,
  };
}

function readHeadLine(line: string) {
  const label = [...LABELS, NOTE_LABEL].find((each) => line.startsWith(`${each}:`));
  return label ? [{ label, value: line.slice(label.length + 1).replace(/^ /, '') }] : [];
}
