// Which buttons and links do no harm in an account.

import { PRICE } from '../../foundation/text/prices.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { CONFIRMS } from '../../tools/made-up-addresses.ts';
import { DELETES, ORDERED } from './click-effects.ts';

/** All that such a button may say: "Show more", "View all details" */
const SHOWS = wordSet(
  `show load view see expand collapse more less filter sort back previous zoom print download translate
  anzeigen ansehen mehr weniger zurück filtern afficher voir moins retour précédent ver mostrar más menos anterior atrás
  mais voltar mostra vedi più meno indietro precedente tonen bekijken meer minder terug vorige all details results alle alles tous tout
  toutes todo todos tudo tutto tutti détails detalles detalhes dettagli`,
);

/** Alone, these may choose who sees something. */
const MAY_OPEN = wordSet(
  'show all anzeigen alle alles afficher tous tout toutes mostrar todo todos tudo mostra tutto tutti tonen',
);

/** Whether a button only shows more or less of what is there. */
export const onlyShows = (name: string): boolean => {
  const words = wordsOf(name).filter((word) => /\p{L}/u.test(word));
  const isAlone = words.length < 2;
  return (
    words.length > 0 &&
    words.every((word) => SHOWS.has(word) && !(isAlone && MAY_OPEN.has(word))) &&
    !PRICE.test(name)
  );
};

const CLOSES =
  /^(?:[×✕✖]|close|dismiss|not now|(?:no,? )?thanks|no,? thank you|maybe later|later|skip|schließen|(?:nein,? )?danke|später|überspringen|fermer|non,? merci|plus tard|cerrar|ahora no|no,? gracias|más tarde|chiudi|no,? grazie|più tardi|fechar|agora não|não,? obrigad[oa]|mais tarde|sluiten|nee,? bedankt|niet nu)$/i;
/** Whether a button only closes the window that it stands in. A bare "No" answers what that asks. */
export const closes = (name: string): boolean => CLOSES.test(name.trim());

const SEEKS = wordSet(
  'search find track suchen finden rechercher chercher buscar pesquisar procurar cerca trova zoeken zoek',
);
/** Whether a button looks for what was just filled in: "Find my booking", but not "Find me on the map" */
export const seeks = (name: string): boolean => {
  const [verb = '', what] = wordsOf(name);
  return SEEKS.has(verb) && what !== 'me';
};

/** With these one takes one of several offers. */
const CHOOSES = wordSet(
  `select choose pick add auswählen wählen hinzufügen choisir sélectionner ajouter elegir seleccionar añadir agregar
  escolher selecionar adicionar scegli seleziona aggiungi kiezen selecteren toevoegen`,
);

/** Whether a link's name says that it accepts, ends or deletes something, or where nothing was ordered, adds or orders it */
export const actsAtOnce = (name: string, isAsking: boolean): boolean => {
  const words = wordsOf(name);
  // "Mehr anzeigen"
  const verbs = words.filter((word, at) => at === 0 || (at === words.length - 1 && /...en$/.test(word)));
  const isOrder = (verb: string) => isAsking && (CHOOSES.has(verb) || ORDERED.has(verb));
  return verbs.some((verb) => CONFIRMS.test(verb) || DELETES.has(verb) || isOrder(verb));
};

const SIGNS_IN =
  /^\P{L}*(?:(?:(?:sign|log) ?(?:me )?[io]n|login|logon|continue|next|submit|weiter|anmelden|einloggen|fortfahren|(?:se )?connecter|connexion|s['’]identifier|continuer|suivant|iniciar sesi[oó]n|ingresar|acceder|entrar|continuar|siguiente|iniciar sessão|avançar|seguinte|próximo|accedi|entra|continua|avanti|inloggen|aanmelden|volgende|doorgaan|verder|zaloguj(?: się)?|dalej|logga in|logg inn|log ind|nästa|neste|næste)(?: (?:now|securely|to your account|jetzt|sicher))?)?\P{L}*$/iu;
/**
 * Whether a button merely signs in. Sites ask for a password again before they delete an account or let somebody into it, and
 * whoever isn't signed in yet may do both at once.
 */
export const onlySignsIn = (name: string): boolean => SIGNS_IN.test(name);
