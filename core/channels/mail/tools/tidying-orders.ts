// Orders to tidy a mailbox: whether they name what is meant, or mean all that is there.

import { BEGIN, END, says } from '../../../tools/policy/requests.ts';
import { isMail, thingsIn } from '../../../tools/spoken-of.ts';

const TIDIES = [
  'archiv\\p{L}+|tid(?:y|ied)(?:ing)?|clean|clear|sort|organi[sz]e|empty|declutter|mark(?=.* as )|flag|star|move|hide|remove|delete|trash|get rid|put away',
  '(?:\\p{L}*räum|sortier|markier|lösch|entfern|verschieb|leer)\\p{L}*|ordne|(?:rang|tri|nettoy|supprim|déplac|enl[eè]v)(?:e|er|ez|es)|nettoie|vider?|marque',
  '(?:limpi|orden|borr|elimin|quit|mov|muev|sposta|segn|riordin|svuot|limp|organiz|apag|esvazi)(?:a|e|ar|are|er|ere|i)|vac[ií]ar?|pulisci|arquiv\\p{L}+',
  'ruim|opruimen|sorteer|leeg|markeer|verwijder|verplaats',
].join('|');
/** Who says "Reply to the mail from Eve" orders none of this: she could have the bank's warning put away. */
export const tidies = says(TIDIES);
/** Nothing is free then: a brain could take just what was to stay. */
export const spares = says(
  '(?:all|everything)(?: \\S+)?(?: that)? i|alles, was ich|but|except|apart from|außer|bis auf|sauf|excepto|menos|tranne|exceto|behalve',
);
const DEEDS = new RegExp(
  `${BEGIN}(?:${TIDIES}|mark|as|(?:un)?read|gelesen|lus?|le[ií]d[oa]s?|lett[aei]|lid[ao]s?)${END}`,
  'giu',
);
const ALL = 'all|everything|alles?|tout|toute?s|todos?|todas|tutt[aoie]|tudo';
export const speaksOfAll = says(ALL);
const ALL_OF_IT = new RegExp(`${BEGIN}(?:${ALL})${END}`, 'giu');

export const withoutDeeds = (text: string): string => text.replace(DEEDS, '');

/** "Clean up my inbox", but not "Archive the mail from Eve" */
export const namesNothing = (order: string): boolean =>
  tidies(order) && thingsIn(withoutDeeds(order).replace(ALL_OF_IT, '')).every(isMail);
