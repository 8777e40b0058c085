// How routines and alarms are ordered, changed and ended, in the languages that Kelvo's owners write most. In others they are
// asked first. Days and times are looked for once they are in English words.

import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { ARTICLES, SUBJECTS } from './order-words.ts';

/** "Don't change my alarm" */
const BEGIN = "(?<![\\p{L}\\d]|(?:n't|not|never) )";

/** One of these words, or of those that begin so. A blank is written "_". */
const oneOf = (words: string, after = '') =>
  new RegExp(`${BEGIN}(?:${words.trim().replace(/\s+/g, '|').replaceAll('_', ' ')})${after}`, 'iu');

const DAY = '(?:mon|tues|wednes|thurs|fri|satur|sun|birth)day';
const WISHES =
  "'d like|'ll need| (?:want|need|don't|do not|only|(?<!^i )will|möchte|brauche|voudrais|veux|quiero|quero|vorrei|voglio|wil)";
/** Tells how things are: "Tom asks me every week", but not "I need it every week". */
export const TELLS = new RegExp(
  `^(?!(?:i|ich|je|yo|eu|io|ik)(?:${WISHES}) )(?:${SUBJECTS}|${ARTICLES})(?![\\p{L}-])`,
  'iu',
);

const MOVED =
  'mov(?:e|ing)\\b reschedul shift\\b chang push postpon instead(?!_(?:tell|show|give|read)) verschieb änder déplac cambia mueve muda sposta verzet wijzig (?:lieber|besser|rather|better|plutôt|mejor|melhor|meglio|liever)(?=.{0,30}\\d) (?:hours?|min(?:ute)?s?)_(?:later|earlier)';
/** That something should come at another time, or otherwise. */
export const MOVES = oneOf(MOVED, '\\p{L}*');

/** That something should end, or be otherwise from now on. "The dentist cancelled" only tells it. */
export const CHANGES = oneOf(
  String.raw`
  delet remov cancel stop paus undo mute\b enough \d_is_enough no_(?:more|longer|need) no(?=_(?:alarm|remind|timer|wake)) not_any
  (?:don'?t|do_not|doesn't)_(?:need|want|wait|remind|wake|look|check|bother|have_to) never_mind make_(?:it|that) get_rid back_on
  (?:drop|clear|skip|end(?!_of)|quit|off|kill|start(?!_with))\b turn(?=.{0,99}_off\b) forget scrap switch abort leave\b resum restart continu(?!\p{L}*_with) ${MOVED}
  nicht_mehr brauch lösch entfern beend abbrech streich aufhör hör_auf vergiss weiter
  (?:aus|ab|ein)(?:stell|schalt) (?:stell|schalt)(?=.{0,99}_(?:aus|ab)\b)
  plus_besoin supprim annul arrêt enlèv enlev effac suspend repren désactiv
  ya_no borr[ae] para\b parar\b elimin quita detén desactiv reanud já_não apag retom
  cancell ferma togli basta disattiv riprend niet_meer verwijder annuleer wis\b hervat zet(?=.{0,99}_uit\b)`,
  '(?!\\p{L}*ed(?!\\p{L}))\\p{L}*',
);

/** That something should go on: "Turn my alarm back on", "Start the mail check again" */
export const RESUMES = oneOf(
  String.raw`back_on(?!_\p{L}*day) start(?!_with)\b resum restart continu keep (?:turn|switch|leave)\b(?!.{0,99}_off\b)(?=.{0,99}_on\b(?!_\p{L}*day))
  weiter einstell einschalt (?:stell|schalt)(?=.{0,99}_ein\b) repren reanud retom riprend hervat`,
);

/** What routines are called, and with them alarms. */
export const KINDS = `routine schedule rutina rotina alarm alert timer remind wake waking woken
  wecker erinnerung réveil rappel recordatorio despertador sveglia promemoria lembrete alarme wekker herinnering`;

/** How alarms are spoken of, once in English words. */
export const ALARMS = wordsOf(`${KINDS} snooze recuérda lembra ricorda avisa`);

export const ANY_KIND = KINDS.replace(/\s+/g, '|');

export const REMINDS_OF = /remind|erinner|rappel|recu?[eéo]rd|lembr|ricord|promemoria/i;

export const ALL = 'all|both|alle|beide|tou(?:s|tes)|les deux|tod[ao]s|tutt[ie]|amb[ao]s|las dos';
/** More than one of them */
export const PLURALS = '(?:alarm|reminder|timer|routine|rappel|lembrete|recordatorio|alarma)e?s|erinnerungen';

const INFORMS =
  'tell|say|know|warn|alert|notify|write|ping|inform|sag|bescheid|dis|préviens|avise|dime|avísame|diz|avisa|dimmi|avvisa|zeg|laat';
const ONCE = 'when|if|once|wenn|sobald|falls|quand|dès|si|cuando|quando|se|als|zodra';

/** What is wanted again, or later, and not just now. Times are in English words. */
export const LASTS = new RegExp(
  [
    String.raw`\b(?:every|each|(?<!\b(?:for|in|what|such|of|about|within) )a (?:day|week|month)|daily|weekly|monthly|hourly|nightly|regular\p{L}*|always|whenever|as soon as|until|mornings|evenings|(?:${DAY}|week(?:day|end))s)(?!\p{L})`,
    String.raw`(?<!\p{L})(?:keep|watch|monitor|track|follow|schedule|wait|expect|wart|attend|esper|aspett|wacht|${ANY_KIND})`,
    String.raw`(?<!\p{L})(?:${INFORMS})(?!\p{L}).{0,40} (?:${ONCE})(?!\p{L})`,
    String.raw`^(?:${ONCE})(?!\p{L}).{0,80} (?:${INFORMS})(?: (?:me|us|mir|uns|bescheid))?\W*$`,
  ].join('|'),
  'iu',
);

/** Don't tell what an order is about. Of up to two letters, no word does. */
export const SMALL_WORDS = wordSet(
  `the and then for any all are but can did get got has how its let may new next now one our out put she him her his their too use was way who
  why yet you don didn does doesn yes nah hey pls thx thanks please could would will shall want need needs have just hello okay sorry actually
  better rather really that this those them they these both what your anymore more longer again already time from with after before
  past until till since while about down also once twice two much make set turn day said old thing things earlier later half quarter back works come mean meant even only tell send sending give show know ask answer write forward pass share today tomorrow tonight every each
  morning afternoon evening night week hours hour minute minutes days years
  der die das den dem des ein eine einen auf aus bei bis für ich ihn ihr ist mal mir mit noch nur sie uhr und vom von vor wir zum zur
  bitte soll doch lieber besser erst schon mach reicht nach alle stunde stunden minuten mehr kannst könntest sag schick gib schreib mein meine meinen
  mich dein deine damit daran beide halb viertel kein keine keinen
  les mes mon moi une est que qui sur ton tes plus plutôt heures plaît pour avec dis envoie écris
  los las mis una por del con sin hace falta tus ese esa eso mejor para favor quiero necesito manda envía dile
  dos das uma meu sem por isso melhor horas quero preciso afinal diz envia
  per dal del che non mio più meglio voglio bisogno het een van dat die ook graag liever meer mijn uur maar met stuur zeg`,
);

/** "6:30", "an hour later", "weekdays" */
export const TIMES = new RegExp(
  `^(?:(?:${DAY}|weekday|weekend|hour|minute)s?|\\d{1,2}(?:am|pm|h|uhr)?|tomorrows?|overmorrow|half|earlier|later|früher|später)$`,
  'u',
);

export const YES =
  /^(?:yes|(?:sounds|that(?:'d| would) be) (?:good|great|nice)|absolutely|definitely|yeah|yep|yup|sure|ok|okay|of course|please do|go ahead|do (?:it|that)|exactly|(?:that'?s )?(?:right|correct|the one)|both|ja|jo|gerne?|mach (?:das|es)|klar|genau|oui|bien sûr|vas-y|d['’]accord|volontiers|sí|si|sim|sì|hazlo|de acuerdo|faz isso|vale|claro|certo|va bene|volentieri|graag|doe maar|👍|👌|✅)(?!\p{L})/iu;

/** Between the clauses of a sentence, but not in "Tell me, when it is cheaper". */
export const BETWEEN_CLAUSES =
  /[,;:](?!\d| (?:wenn|sobald|falls|when|if|once))|(?<!\p{L})(?:and|then|but|because|since|while|und|weil|et|(?<!(?:the|my|our|your|a) )car|mais|y|porque|e|ma|en)(?!\p{L})/u;

/** That a project should do no more: "Stop!", "Don't book it", "Lass es". */
export const ENDS_WORK =
  /^(?:(?:(?:stopp?|halt|cancel|abort|forget|drop|scrap|undo|never ?mind|nvm|leave(?= (?:it|that|everything) (?:as|alone|be))|do(?:n'?t| not)(?! (?:forget|worry|need|stop|wait|mind))|(?:i(?:'ve| have)? )?changed my mind)|abbrechen|lass(?= (?:es|das|mal))|vergiss|(?:doch|bitte) nicht|arrêter?|laisse|annule|oublie|para(?=\W*$| (?:ya|eso|esto|todo|isso|tudo|já|agora)(?!\p{L}))|déjal[oa]|olvída\p{L}*|cancela\p{L}*|fermati?|lascia|annulla|pare|deixa|esquece|laat(?= (?:het|maar))|vergeet)(?!\p{L}))/iu;
