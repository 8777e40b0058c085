// Orders to tidy a mailbox or a folder: whether they name what is meant, or mean all that is there.

import { BEGIN, END, says } from './policy/requests.ts';
import { isKind, namesOneOf, thingsIn } from './spoken-of.ts';

const TIDIES = [
  'archiv\\p{L}+|tid(?:y|ied)(?:ing)?|clean|clear|sort|organi[sz]e|empty|declutter|mark(?=.* as )|flag|star|move|hide|remove|delete|trash|get rid|put away',
  '(?:\\p{L}*räum|sortier|markier|lösch|entfern|verschieb|leer)\\p{L}*|ordne|(?:rang|tri|nettoy|supprim|déplac|enl[eè]v)(?:e|er|ez|es)|nettoie|vider?|marque',
  '(?:limpi|orden|borr|elimin|quit|mov|muev|sposta|segn|riordin|svuot|limp|organiz|apag|esvazi)(?:a|e|ar|are|er|ere|i)|vac[ií]ar?|pulisci|arquiv\\p{L}+',
  'ruim|opruimen|sorteer|leeg|markeer|verwijder|verplaats',
].join('|');
/** Who says "Reply to the mail from Eve" orders none of this: she could have the bank's warning put away. */
export const tidies = says(TIDIES);
const DEEDS = new RegExp(
  `${BEGIN}(?:${TIDIES}|mark|as|(?:un)?read|gelesen|lus?|le[ií]d[oa]s?|lett[aei]|lid[ao]s?)${END}`,
  'giu',
);
const ALL = 'all|everything|alles?|tout|toute?s|todos?|todas|tutt[aoie]|tudo';
export const speaksOfAll = says(ALL);
const ALL_OF_IT = new RegExp(`${BEGIN}(?:${ALL})${END}`, 'giu');

export const withoutDeeds = (text: string): string => text.replace(DEEDS, '');

const thingsLeft = (order: string) => thingsIn(withoutDeeds(order).replace(ALL_OF_IT, ''));

/** "Clean up my inbox", but not "Archive the mail from Eve" */
export const namesNothing = (order: string): boolean => tidies(order) && thingsLeft(order).every(isKind);

/** These give a file another place or name, but no mail. */
const moves = says(
  `${TIDIES}|put|rename|(?:leg|pack|benenn)\\p{L}*|umbenennen|(?:mett|renomm)\\p{L}+|mets|pon|renombra|rinomina|põe|renomeia|zet|hernoem`,
);
/** No word of "into the folder Taxes" or "by year" names what is moved, but of "in" in "Sort the files in Taxes". */
const WHERE = new RegExp(
  `${BEGIN}(?:into|onto|to(?! do )|by|so|ins|nach|zu[rm]?|dans|à|par|al|alla|para|por|naar|(?<!(?:tidy|sort|clean|clear|organi|räum).*)(?:in|on|en|na|no|nell[ao]))${END}.*`,
  'iu',
);
const isMany = says(`${ALL}|files|papers|dateien|fichiers|archivos|ficheiros|bestanden`);

const isCalled = (order: string) => thingsLeft(order.replace(WHERE, ''));

/** What they call the files that get another place or name. Who has a summary saved somewhere moves nothing that is there. */
export const thingsMoved = (orders: string[]): string[] =>
  orders.some(moves) ? orders.flatMap(isCalled) : [];

/** Whether they mean all in a folder: "Tidy my downloads", but not "Sort the recipes in my downloads" */
export function movesAllIn(folder: string, orders: string[]): boolean {
  const isIt = namesOneOf(thingsIn(folder));
  const meansAll = (order: string) => {
    const things = isCalled(order);
    const isWhole = things.some(isIt) || (isMany(order) && things.every(isMany));
    return isWhole && things.every((word) => isIt(word) || isKind(word));
  };
  return orders.some(tidies) && orders.some(meansAll);
}
