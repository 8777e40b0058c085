// Pages and drawings that a vorl makes unasked. Each is written anew from its tags: a browser then reads in it what was
// read here, and no more.

import {
  type HtmlToken,
  type OpenTag,
  tokenizeHtml,
  writtenAttributesOf,
} from '../../foundation/text/html/html-tokens.ts';
import { siteOf, siteOfHost } from '../../foundation/text/sites.ts';
import { decodeEntities, wordSet } from '../../foundation/text/text.ts';
import { sitesOf } from '../../tools/made-up-addresses.ts';

/**
 * Stands first in a page, and keeps what is in it there: nothing runs, and nothing is loaded. A frame that lets scripts run
 * wouldn't do: they could still ask for the address of a site that is named after what they tell.
 */
const SEAL = `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; form-action 'none'; base-uri 'none'">
`;

export interface Sealed {
  text: string;
  /** Where it leads whoever clicks. */
  links: string[];
}

/** Where a link with these words may lead; "" for nowhere. */
type LeadsTo = (link: string, words: string) => string;

/** Its links lead where they may. What stood behind them to say where that is, its styles could hide: so that is for the chat. */
export const sealedPage = (html: string, leadsTo: LeadsTo): Sealed => {
  const { text, links } = writtenAnew(html, leadsTo);
  return { text: SEAL + text, links };
};

/** A drawing has no links. */
export const sealedDrawing = (svg: string): Sealed => writtenAnew(svg, null);

function writtenAnew(markup: string, leadsTo: LeadsTo | null): Sealed {
  const isDrawing = leadsTo === null;
  const links: string[] = [];
  /** Capitals count in a drawing. */
  const names = new Map<string, string>();
  const write = (token: HtmlToken, at: number, tokens: HtmlToken[]): string => {
    if (token.type === 'text') return escaped(isDrawing ? decodeEntities(token.text) : token.text, isDrawing);
    if (!SHOWN.has(token.name)) return '';
    if (token.type === 'close') return `</${names.get(token.name) ?? token.name}>`;
    if (token.type === 'raw') return rawAnew(token.name, token.text, isDrawing);
    // In a page, a style that is closed like that begins all the same.
    if (token.selfClosing && /^(?:style|title)$/.test(token.name)) return '';
    names.set(token.name, token.raw.slice(1, 1 + token.name.length));
    // A browser takes the first address of several.
    let isLinked = token.name !== 'a';
    const shown = (to: string): string | undefined => {
      if (!leadsTo || isLinked) return undefined;
      isLinked = true;
      const words = wordsBehind(tokens, at);
      const address = /^(?:https?|mailto):/i.test(to) ? leadsTo(to, words) : to;
      if (!address || namesOther(address, words) || !showsWhom(address, words)) return undefined;
      if (/^https?:/i.test(address)) links.push(address);
      return address;
    };
    return tagAnew(token, shown);
  };
  return { text: tokenizeHtml(markup).map(write).join(''), links };
}

/** What stands between this tag and the next that begins or ends a link */
function wordsBehind(tokens: HtmlToken[], at: number): string {
  let words = '';
  for (let next = tokens[at + 1]; next; next = tokens[++at + 1]) {
    if ('text' in next) words += decodeEntities(next.text);
    else if (next.name === 'a') break;
  }
  return words;
}

/** Whether the words of a link name a site, and it leads elsewhere. */
const namesOther = (link: string, words: string): boolean =>
  sitesOf(`https://any/${words}`)
    .slice(1)
    .some((named) => siteOfHost(named) !== siteOf(link.replace(/^mailto:.*@/i, 'https://')));

/** Whether the words of a link that writes or calls are just that address or number, with or without its country. */
function showsWhom(link: string, words: string): boolean {
  const [, way, whom = ''] = /^(mailto|tel):(.*)/i.exec(link) ?? [];
  if (!way) return true;
  if (/mail/i.test(way)) return words.trim().toLowerCase() === whom.toLowerCase();
  const number = words.replace(/\D/g, '').replace(/^0+/, '');
  const called = whom.replace(/%20|[ ().-]/g, '');
  return number !== '' && called.endsWith(number) && COUNTRY.test(called.slice(0, -number.length));
}

const COUNTRY = /^(?:0|(?:\+|00)\d{1,3}|\+)?$/;

/** What shows all that stands in it, and runs nothing. Of others, only their words are left. */
const SHOWN =
  wordSet(`html head title style body header footer main nav section article aside address h1 h2 h3 h4 h5 h6 p div span br wbr hr
  a b i u s em strong small big mark font center sub sup del ins abbr cite code pre kbd samp var q blockquote time ruby rt ul ol
  li dl dt dd figure figcaption img table caption colgroup col thead tbody tfoot tr th td form fieldset legend label input button
  svg g path rect circle ellipse line polyline polygon text tspan textpath image use defs symbol marker pattern mask clippath
  lineargradient radialgradient stop filter fegaussianblur feoffset femerge femergenode fedropshadow feflood fecomposite feblend
  fecolormatrix`);

/** A picture that the page brings along */
const PICTURE = 'data:image/(?:png|jpeg|gif);base64,[A-Za-z\\d+/]+=*';
const IS_PICTURE = new RegExp(`^${PICTURE}$`, 'i');
/** Where an address may begin, or hide behind the signs of a style */
const ADDRESS = /https?:|data:|\/\/|\\/i;
const ADDRESSES = new RegExp(`(${PICTURE})(?=["')\\s])|(?:https?:|data:|//)[^\\s"')]*|\\t`, 'gi');

/** A style that loads nothing. Who copies a page into a letter copies what its styles load there. */
export const styleAnew = (style: string): string =>
  withPlainLetters(style.replace(/\/\*.*?(?:\*\/|$)/gs, ' '))
    .replace(ADDRESSES, '$1 ')
    // Also one that lies beside it may be a stranger's.
    .replace(/@import(?:[^;{}]{0,2000};)?/gi, ' ');

/** In a style, "\69" is an "i". */
export const withPlainLetters = (style: string): string =>
  style.replace(/\\(?:([\da-f]{1,6})\s?)?/gi, (sign, code) => {
    const letter = Number.parseInt(code, 16);
    if (letter > 127) return sign;
    return String.fromCharCode(letter).replace(/[^a-z]/i, ' ');
  });

/** No "<" stays but those of the tags, wherever a browser takes a text for something else. */
const escaped = (text: string, withAnds = true): string =>
  (withAnds ? text.replaceAll('&', '&amp;') : text)
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

function rawAnew(name: string, text: string, isDrawing: boolean): string {
  // In a drawing in a page, "&#104;" is a letter of the style.
  if (!isDrawing)
    return name === 'style'
      ? styleAnew(text)
          .replaceAll('<', '\\3c ')
          .replace(/&(?=[#\w])/g, '\\26 ')
      : escaped(text, false);
  const plain = decodeEntities(text.replace(/<!\[CDATA\[|\]\]>|<!--|-->/g, ''));
  return escaped(name === 'style' ? styleAnew(plain) : plain);
}

type Shown = (link: string) => string | undefined;

function tagAnew(tag: OpenTag, shown: Shown): string {
  const attributes = writtenAttributesOf(tag).flatMap(([name, value]) => {
    const kept = /^[\w:@.-]+$/.test(name) ? valueAnew(name.toLowerCase(), value, shown) : undefined;
    return kept === undefined ? [] : ` ${name}="${escaped(kept)}"`;
  });
  return `<${tag.raw.slice(1, 1 + tag.name.length)}${attributes.join('')}${tag.selfClosing ? ' /' : ''}>`;
}

/** Of all that can hold an address, only links are left, and pictures that the page brings along. */
function valueAnew(name: string, value: string, shown: Shown): string | undefined {
  const plain = value.replace(/[\t\r\n]/g, '').trim();
  if (name === 'style') return styleAnew(value);
  if (name === 'href') return linkAnew(plain, shown);
  if (name === 'xlink:href') return linkAnew(plain, () => undefined);
  // It shows the words for a picture that isn't there, in a link, too.
  if (name === 'alt' || name.startsWith('on')) return undefined;
  if (name === 'src' && IS_PICTURE.test(plain)) return plain;
  return !name.startsWith('xmlns') && ADDRESS.test(plain) ? undefined : value;
}

/** As if the page lay there */
const HERE = 'file:///page/';
/** What a browser and everybody else read in the same way */
const PLAIN_LINK = /^https?:\/\/[\p{L}\p{N}.-]+(?::\d+)?(?:[/?#]|$)/iu;

function linkAnew(written: string, shown: Shown): string | undefined {
  const url = URL.parse(written, HERE);
  if (url && /^(?:mailto|tel):$/.test(url.protocol)) return shown(url.href.replace(/\?.*/, ''));
  if (url && /^https?:$/.test(url.protocol)) {
    return shown(PLAIN_LINK.test(written) ? written : url.href);
  }
  return url?.href.startsWith(HERE) ? shown(written) : undefined;
}
