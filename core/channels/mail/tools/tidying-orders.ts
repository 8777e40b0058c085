// Whether an owner orders nothing else than to have their mail tidied.

import { type OwnersTurn, writtenFor } from '../../../tools/policy/owner-order.ts';
import { ordersIn } from '../../../tools/policy/owners-say.ts';
import { says, withoutCourtesies, withoutName } from '../../../tools/policy/requests.ts';
import { isMail, thingsIn } from '../../../tools/spoken-of.ts';

const tidies = says(
  [
    'archiv\\p{L}+|tid(?:y|ied)(?:ing)?|clean|clear|sort|organi[sz]e|empty|declutter|mark(?=.* as )|flag|star|move|hide|remove|delete|trash|get rid|put away',
    '(?:\\p{L}*räum|sortier|markier|lösch|entfern|verschieb|leer)\\p{L}*|ordne|(?:rang|tri|nettoy|supprim|déplac|enl[eè]v)(?:e|er|ez|es)|nettoie|vider?|marque',
    '(?:limpi|orden|borr|elimin|quit|mov|muev|sposta|segn|riordin|svuot|limp|organiz|apag|esvazi)(?:a|e|ar|are|er|ere|i)|vac[ií]ar?|pulisci|arquiv\\p{L}+',
    'ruim|opruimen|sorteer|leeg|markeer|verwijder|verplaats',
  ].join('|'),
);

/** "Clean up my inbox": whatever stands beside that may be what is to stay. */
export function tidiesMail(turn: OwnersTurn): boolean {
  const written = withoutName(writtenFor(turn), turn.vorl.name);
  const [order = ''] = ordersIn(written);
  return tidies(order) && thingsIn(order).some(isMail) && !withoutCourtesies(written.replace(order, ''));
}
