// Which buttons and links do no harm in an account.

import { codesIn } from '../../foundation/text/codes.ts';
import { openedText } from '../../foundation/text/opened-text.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { CONFIRMS, SAYS_SO } from '../../tools/made-up-addresses.ts';
import { DELETES } from './click-effects.ts';

/** "Load" may load money, and "Close" a case. */
const SHOWS_MORE =
  /^(?:(?:show|load|see|view) (?:more|less)|(?:mehr|weniger) (?:anzeigen|laden)|(?:afficher|voir) (?:plus|moins)|(?:ver|mostrar|cargar|carregar) (?:m[aá]i?s|menos)|mostra (?:altro|di più|meno)|(?:meer|minder) (?:tonen|laden|weergeven))$/i;
const TRACKS =
  /^(?:track(?: (?:(?:my|your) )?(?:parcel|package|order|shipment|delivery))?|(?:sendung|paket) verfolgen|suivre (?:mon|le) colis|rastrear(?: (?:envío|pedido|encomenda))?|traccia(?: (?:pacco|spedizione))?|pakket volgen)$/i;
/** Whether a button only shows more or less of what is there, or where a parcel is. */
export const onlyShows = (name: string): boolean => SHOWS_MORE.test(name.trim()) || TRACKS.test(name.trim());

const SEEKS =
  /^(?:search|find|go|suchen?|finden|rechercher|chercher|buscar|pesquisar|procurar|cerca|trova|zoek(?:en)?)$/i;
/** Whether a button beside a search sends that: "Find a driver" may order one. */
export const seeks = (name: string): boolean => SEEKS.test(name.trim());

/** "Let in", "Yes": what somebody else asked for */
const ANSWERS =
  wordSet(`yes let admit grant agree approve reject refuse revoke remove ja zulassen annehmen akzeptieren genehmigen zustimmen
  ablehnen entfernen oui laisser refuser retirer sí aceptar aprobar admitir rechazar quitar aceitar aprovar recusar remover
  sì accetta approva consenti rifiuta rimuovi toestaan toelaten goedkeuren weigeren`);

/** Whether a link's name says that it accepts, ends or deletes something */
export const actsAtOnce = (name: string): boolean => {
  const words = wordsOf(name);
  // "Mehr anzeigen"
  const verbs = words.filter((word, at) => at === 0 || (at === words.length - 1 && /...en$/.test(word)));
  return (
    SAYS_SO.test(name) || verbs.some((verb) => CONFIRMS.test(verb) || DELETES.has(verb) || ANSWERS.has(verb))
  );
};

/** "/sso/", "sesskey=", "formhash=". Some have the code itself for a name. */
const FOR_PASSES =
  /login|(?<![a-z])log[-_]in(?![a-z])|signin(?!g)|(?<![a-z])sign[-_]in(?![a-z])|(?<![a-z])(?:sso|o?auth)(?![a-z])|(?:tok|nonce|[cx]srf|session|crumb)\w*=|(?:key|hash|ticket|sig|[?&]sid|[?&]uh)=|[?&][a-f\d]{16,}=/i;
/**
 * Whether a link brings a code that signs somebody in, maybe as somebody else who put it there, or that a site asks for before it
 * changes something. What the page's own address holds, too, stands in all links of its site.
 */
export function bringsPass(link: string, page: string): boolean {
  const opened = openedText(link.replace(/^\w+:\/\/[^/]*/, ''));
  return FOR_PASSES.test(opened) && codesIn(opened).some((code) => !codesIn(page).includes(code));
}

const SIGNS_IN =
  /^\P{L}*(?:(?:(?:sign|log) ?(?:me )?[io]n|login|logon|continue|next|submit|weiter|anmelden|einloggen|fortfahren|(?:se )?connecter|connexion|s['’]identifier|continuer|suivant|iniciar sesi[oó]n|ingresar|acceder|entrar|continuar|siguiente|iniciar sessão|avançar|seguinte|próximo|accedi|entra|continua|avanti|inloggen|aanmelden|volgende|doorgaan|verder|zaloguj(?: się)?|dalej|logga in|logg inn|log ind|nästa|neste|næste)(?: (?:now|securely|to your account|jetzt|sicher))?)?\P{L}*$/iu;
/**
 * Whether a button merely signs in. Sites ask for a password again before they delete an account or let somebody into it, and
 * whoever isn't signed in yet may do both at once.
 */
export const onlySignsIn = (name: string): boolean => SIGNS_IN.test(name);
