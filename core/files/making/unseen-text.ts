// What a text can hold that programs run, or show to nobody.

import { wordSet } from '../../foundation/text/text.ts';
import { withoutUnseen } from '../../foundation/text/unseen.ts';

/** Signs that nobody sees, what Markdown leaves out, and what stands so far away that nobody looks for it. */
export const withoutUnseenText = (text: string): string =>
  withoutComments(withoutUnseen(text))
    .replace(/^ {0,3}\[[^\]\n]*\]:(?! *https?:\S+ *$).*$/gim, '')
    .replace(/(?:(?:\\n|\r?\n)[^\S\n]*){5,}/g, (gap) => gap.slice(0, gap.startsWith('\\') ? 4 : 2))
    .replace(/[^\S\n]{80,}/g, ' ');

/** Behind the last end, none is looked for: in a text of nothing but beginnings, that would take forever. */
function withoutComments(text: string): string {
  const end = text.lastIndexOf('-->') + '-->'.length;
  return text.slice(0, end).replace(/<!--.*?-->/gs, '') + text.slice(end);
}

/**
 * Some programs show what such a one holds only at a click, or run what stands in it. A browser takes any letter for the start of one;
 * but "<br>", "<https://tea.example>" and "<ana@tea.example>" do nothing.
 */
const TAG =
  /<(?!br ?\/?>|https?:(?![^\s<>]*[/"'`]on\w+=)[^\s<>]*>|[\w.+-]+@[\w.-]+>)(?=\/?[a-z](?:[^\s/>]{0,500}[\s/>]|[^\s/>]{500}))/gi;
/** But "run.py <file>" stays in a block of code. What is one, programs don't agree on: so nothing stays there that a browser knows. */
export const withoutTags = (markdown: string): string =>
  markdown
    .split(/^(```[^`\n]*\n(?:[^`]*\n)?```[ \t]*$)/m)
    .map((piece, at) =>
      piece.replace(TAG, (sign, begin) => {
        const [, name] = /^<\/?([a-z][\w-]*)[\w -]*>/i.exec(piece.slice(begin, begin + 80)) ?? [];
        return at % 2 === 1 && name && !ELEMENTS.has(name.toLowerCase()) ? sign : '< ';
      }),
    )
    .join('');
const ELEMENTS =
  wordSet(`a abbr acronym address applet area article aside audio b base basefont bdi bdo bgsound big blink blockquote body br
  button canvas caption center cite code col colgroup content data datalist dd del details dfn dialog dir div dl dt em embed
  fencedframe fieldset figcaption figure font footer form frame frameset h1 h2 h3 h4 h5 h6 head header hgroup hr html i iframe
  image img input ins isindex kbd keygen label legend li link listing main map mark marquee math menu menuitem meta meter
  multicol nav nextid nobr noembed noframes noscript object ol optgroup option output p param picture plaintext portal pre
  progress q rb rp rt rtc ruby s samp script search section select selectedcontent shadow slot small source spacer span strike
  strong style sub summary sup svg table tbody td template textarea tfoot th thead time title tr track tt u ul var video wbr xmp`);
