import { clipLine, stripInvisible, tidyText } from '../plain-lines.ts';
import { htmlToReadable, type ReadableText } from './html-to-readable.ts';
import { markLinks } from './links.ts';

export interface MailBody {
  text?: string;
  html?: string;
}

const MOST_LINKS = 12;

/** A mail's words as its reader sees them: hidden text left out, and links reduced to the site they lead to. */
export function readableBody({ text = '', html = '' }: MailBody): ReadableText {
  const ofHtml = htmlToReadable(html);
  const reading =
    ofHtml.text.trim() || !text.trim() ? ofHtml : { text: stripInvisible(text), links: [], hidden: false };
  const links = [...reading.links];
  const marked = tidyText(markLinks(reading.text, links));
  const distinct = [...Map.groupBy(links, (link) => `${link.domain} ${link.text}`).values()];
  return {
    text: marked,
    links: distinct.slice(0, MOST_LINKS).flatMap((same) => same.slice(0, 1)),
    hidden: reading.hidden,
  };
}

/** The start of a mail in one line, without what it quotes. */
export function snippetOf(body: MailBody, length = 120): string {
  const lines = readableBody(body).text.split('\n');
  return clipLine(lines.filter((line) => !line.trimStart().startsWith('>')).join(' '), length);
}
