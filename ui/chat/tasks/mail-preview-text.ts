/*
 * Takes an approval's mail text apart into headers, notes, body and the remarks added at its end.
 * It works from the outside in: the closing remark goes first, then the head is split off at the
 * first blank line.
 */
import type { MailText } from '../../client/messages/mail-and-relay.ts';

const LABELS = ['From', 'To', 'Cc', 'Subject', 'Replying to', 'Heads up'];
const HEAD_LINE = new RegExp(`^(${LABELS.join('|')}): ?(.*)$`);

const HIDDEN = '(Details that look private are hidden here. They are sent as written.)';
const MORE = /…and [\d,]+ more characters \(all of it will be sent\)\.$/;

/** Reads a mail as an approval shows it; a text of any other form is all body. */
export function parseMailPreview(text: string): MailText {
  const hidden = text.endsWith(`\n\n${HIDDEN}`) ? HIDDEN : null;
  // The extra 2 is the blank line before the remark.
  const mail = hidden ? text.slice(0, -HIDDEN.length - 2) : text;
  const blank = mail.indexOf('\n\n');
  const head = blank < 0 ? mail : mail.slice(0, blank);
  const rest = blank < 0 ? '' : mail.slice(blank + 2);

  const lines = head.split('\n').map((line) => HEAD_LINE.exec(line));
  const labelled = lines.flatMap((line) => (line ? [{ label: line[1] ?? '', value: line[2] ?? '' }] : []));
  const has = (wanted: string) => labelled.some(({ label }) => label === wanted);
  // One unlabelled line in the head, or no From or To, gives up the whole reading. The body is
  // then the untouched text, closing remark included.
  if (labelled.length < lines.length || !has('From') || !has('To')) {
    return { headers: [], notes: [], body: text, more: null, hidden: null };
  }

  const more = MORE.exec(rest);
  return {
    headers: labelled.filter(({ label }) => label !== 'Heads up'),
    notes: labelled.filter(({ label }) => label === 'Heads up').map(({ value }) => value),
    body: more ? rest.slice(0, more.index).trimEnd() : rest,
    more: more?.[0] ?? null,
    hidden,
  };
}
