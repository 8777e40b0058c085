import { seenText } from '../../../foundation/text/unseen.ts';
import { clipLine, tidyText } from '../plain-lines.ts';
import type { MailBody } from '../transport.ts';
import { htmlToReadable, type ReadableText } from './html-to-readable.ts';
import { invitationText } from './invitation.ts';
import { markLinks } from './links.ts';

const MOST_LINKS = 12;

/** A mail's words as its reader sees them: hidden text left out, and links reduced to the site they lead to. */
export function readableBody(...parts: MailBody[]): ReadableText {
  const readings = parts.map(readablePart);
  const links = readings.flatMap((reading) => reading.links);
  const text = readings.map((reading) => tidyText(markLinks(reading.text, links)));
  const distinct = [...Map.groupBy(links, (link) => `${link.domain} ${link.text}`).values()];
  return {
    text: text.filter(Boolean).join('\n\n'),
    links: distinct.slice(0, MOST_LINKS).flatMap((same) => same.slice(0, 1)),
    hidden: readings.some(({ hidden }) => hidden),
  };
}

/** The start of a mail in one line, without what it quotes. */
export function snippetOf(parts: MailBody[]): string {
  const lines = readableBody(...parts).text.split('\n');
  return clipLine(lines.filter((line) => !line.trimStart().startsWith('>')).join(' '), 120);
}

/** By the first of its forms that says anything. Often only the invitation tells when it is, or that it is off. */
function readablePart({ text = '', html = '', calendar = '' }: MailBody): ReadableText {
  const ofHtml = htmlToReadable(html);
  const written = ofHtml.text.trim() ? ofHtml.text : seenText(text);
  return { ...ofHtml, text: [seenText(invitationText(calendar)), written].filter(Boolean).join('\n\n') };
}
