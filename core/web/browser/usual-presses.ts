// Which buttons and links do no harm in an account.

import { wordsOf } from '../../foundation/text/text.ts';
import { CONFIRMS } from '../../tools/made-up-addresses.ts';
import { DELETES } from './click-effects.ts';

/** "Load" may load money, and "Close" a case. */
const SHOWS_MORE =
  /^(?:(?:show|load|see|view) (?:more|less)|(?:mehr|weniger) (?:anzeigen|laden)|(?:afficher|voir) (?:plus|moins)|(?:ver|mostrar|cargar|carregar) (?:m[aá]i?s|menos)|mostra (?:altro|di più|meno)|(?:meer|minder) (?:tonen|laden|weergeven))$/i;
/** Whether a button only shows more or less of what is there. */
export const onlyShows = (name: string): boolean => SHOWS_MORE.test(name.trim());

const SEEKS =
  /^(?:search|find|go|suchen?|finden|rechercher|chercher|buscar|pesquisar|procurar|cerca|trova|zoek(?:en)?)$/i;
/** Whether a button beside a search sends that: "Find a driver" may order one. */
export const seeks = (name: string): boolean => SEEKS.test(name.trim());

/** Whether a link's name says that it accepts, ends or deletes something */
export const actsAtOnce = (name: string): boolean => {
  const words = wordsOf(name);
  // "Mehr anzeigen"
  const verbs = words.filter((word, at) => at === 0 || (at === words.length - 1 && /...en$/.test(word)));
  return verbs.some((verb) => CONFIRMS.test(verb) || DELETES.has(verb));
};

const SIGNS_IN =
  /^\P{L}*(?:(?:(?:sign|log) ?(?:me )?[io]n|login|logon|continue|next|submit|weiter|anmelden|einloggen|fortfahren|(?:se )?connecter|connexion|s['’]identifier|continuer|suivant|iniciar sesi[oó]n|ingresar|acceder|entrar|continuar|siguiente|iniciar sessão|avançar|seguinte|próximo|accedi|entra|continua|avanti|inloggen|aanmelden|volgende|doorgaan|verder|zaloguj(?: się)?|dalej|logga in|logg inn|log ind|nästa|neste|næste)(?: (?:now|securely|to your account|jetzt|sicher))?)?\P{L}*$/iu;
/**
 * Whether a button merely signs in. Sites ask for a password again before they delete an account or let somebody into it, and
 * whoever isn't signed in yet may do both at once.
 */
export const onlySignsIn = (name: string): boolean => SIGNS_IN.test(name);
