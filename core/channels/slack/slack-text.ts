// Between the chat's Markdown and Slack's "mrkdwn".

import { LINK } from '../../foundation/text/markdown/shown-text.ts';
import {
  AVAILABILITY_LABELS,
  type CardsData,
  type PictureItem,
  type ProductItem,
} from '../../foundation/vocabulary/cards/found-cards.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';

const CODE = /(```[\s\S]*?```|`[^`\n]+`)/;

const LINKS = new RegExp(LINK, 'gu');

/** Stands for bold until italics are found: Slack's bold looks like Markdown's italics. No text holds it. */
const BOLD = '\uFFFF';

/** A sign without width, over which no address goes on. */
const NO_BREAK = '\u2060';

/** Text that Slack shows as it is: it can't mention anyone or hide a link. */
export function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

export function toMrkdwn(markdown: string): string {
  return escaped(markdown)
    .split(CODE)
    .map((piece, index) => (index % 2 === 1 ? piece : proseToMrkdwn(piece)))
    .join('');
}

function proseToMrkdwn(prose: string): string {
  return (
    prose
      .replace(LINKS, '<$2|$1>')
      .replace(/^#{1,6}[ \t]+(.+)$/gm, (_, words: string) => BOLD + words.replaceAll('**', '') + BOLD)
      // An address is passed over: its underscores are its own.
      .replace(/https?:\/\/[^\s|>]+|(\*\*|__)(.+?)\1/g, (all, _, words) =>
        words ? BOLD + words + BOLD : all,
      )
      .replace(/(?<![\w*])\*(?!\s)([^*\n]+)\*(?![\w*])/g, '_$1_')
      .replace(/^([ \t]*)[-*][ \t]+/gm, '$1• ')
      // "> 3 tablets" quotes nobody.
      .replace(/^ *&gt;(?= ?\d)/gm, `${NO_BREAK}$&`)
      .replaceAll(BOLD, '*')
      // Of "shop.example/x" Slack would make a link, though it is none in the chat: nobody has looked where it leads.
      .replace(
        /https?:\/\/[^\s|>]+|(?<![\w.+-])[\w.+-]+@[\w.-]+(?![\w./-])|(?<=[\p{L}\d])\.(?=\p{L}{2})/gu,
        (all) => (all === '.' ? `.${NO_BREAK}` : all),
      )
  );
}

/** Products or pictures as a numbered list below their heading. */
export function cardsToMrkdwn({ text, data }: Pick<Message, 'text' | 'data'>): string {
  const cards = data as unknown as CardsData;
  const lines = cards.layout === 'images' ? cards.items.map(pictureLine) : cards.items.map(productLine);
  return [`*${escaped(text)}*`, ...lines.map((line, index) => `${index + 1}. ${line}`)].join('\n');
}

function pictureLine(picture: PictureItem): string {
  const by = picture.creator ? `by ${picture.creator} · ` : '';
  return `${link(picture)} — ${escaped(by + picture.license)}`;
}

function productLine(product: ProductItem): string {
  const { priceText, rating, reviews, availability, source, note } = product;
  const count = reviews ? ` (${reviews.toLocaleString('en-US')})` : '';
  const facts = [
    priceText,
    rating !== null && `★ ${rating.toFixed(1)}${count}`,
    availability && AVAILABILITY_LABELS[availability],
    source,
  ];
  const line = `${link(product)} — ${escaped(facts.filter(Boolean).join(' · '))}`;
  return note ? `${line}\n      _${escaped(note)}_` : line;
}

function link({ url, title }: { url: string; title: string }): string {
  return `<${url.replace(/[|<>\s]/g, encodeURIComponent)}|${escaped(title).replaceAll('|', '¦')}>`;
}

/** What someone wrote in Slack as plain text, without their mention of the bot. Of a mail link, they read only the words. */
export function fromSlackText(text: string, botUserId: string | null): string {
  return (botUserId ? text.replaceAll(`<@${botUserId}>`, '') : text)
    .replace(/<(https?:[^<>|]+)\|([^<>]+)>/g, '$2 ($1)')
    .replace(/<mailto:(?:[^<>|]+\|)?([^<>]+)>/g, '$1')
    .replace(/<(https?:[^<>]+|@\w+)>/g, '$1')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&amp;', '&')
    .trim();
}
