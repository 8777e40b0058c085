// Whether the owner's own words ask for a routine, or for one or a project to end. It is only asked once a vorl has read what
// others wrote, and in a language that isn't here the owner is asked.

import { HOUR_MS, timeAfter } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { ALARM } from '../../foundation/vocabulary/alarm.ts';
import type { JsonObject, Message, Routine, Task } from '../../foundation/vocabulary/records.ts';
import { hasReadOthers } from '../what-was-read.ts';
import { lastWordsOf, type OwnersTurn, talkBefore } from './owner-order.ts';
import { telling } from './owner-words.ts';
import { QUESTION, sentencesOf } from './requests.ts';

/** One of the words, or of those that begin so; `_` stands for a blank. */
const oneOf = (...[{ raw }, ...lists]: [TemplateStringsArray, ...string[]]) => {
  const words = String.raw({ raw }, ...lists).trim();
  return new RegExp(`(?<![\\p{L}\\d])(?:${words.replace(/\s+/g, '|').replaceAll('_', '\\s')})`, 'iu');
};

const EVERY =
  `(?:every|each|jede[nrs]?|alle|chaque|tous_les|toutes_les|cada|todos_los|todas_las|ogni|tutti_i|tutte_le|
  todos_os|todas_as|elke?|iedere?)`.replace(/\s/g, '');
const TIME = `(?:\\p{L}*day|morning|noon|afternoon|evening|night|minute|hour|week|month|year|time|
  \\p{L}*tag|mittwoch|morgen|abend|nacht|stunde|woche|monat|
  jour|matin|soir|heure|semaine|mois|\\p{L}+di|dimanche|
  día|mañana|tarde|noche|hora|semana|mes|lunes|martes|miércoles|jueves|viernes|sábado|domingo|
  giorn[oi]|mattin[ao]|sera|ora|settimana|mese|\\p{L}+dì|sabato|domenica|
  dia|manhã|noite|mês|segunda|terça|quarta|quinta|sexta|\\p{L}*dag|ochtend|avond|uur|maand)(?:s|e|en)?(?!\\p{L})`.replace(
  /\s/g,
  '',
);

/** That something should happen again and again, or as soon as something else does. */
const REPEATS = oneOf`
  ${EVERY}_(?:\S+_)?${TIME} on_\w+days\b daily weekly monthly hourly nightly regularly an?_(?:\S+_)?routine\b whenever_(?!you)
  monitor_(?:the|this|that|my|it) from_now_on (?:once|twice|times)_an?_ keep_(?:an_eye|me_(?:posted|informed|up|in)|check|watch|track) watch_(?:for|out)_(?!\d)
  täglich wöchentlich monatlich stündlich regelmäßig sobald beobacht behalte
  surveill dès_que régulièrement vigila dagelijks wekelijks zodra`;

/** That they want to be told once something happens: a routine that tells nothing isn't meant. */
const TELLS = oneOf`
  (?:let_me_know|tell_me|ping_me|notify_me|alert_me)_(?:when|once|as_soon_as)_(?!you|more|again) (?:ping|notify|alert)_me_if
  bescheid,?_(?:wenn|sobald|falls) préviens avísa avvisa avisa`;

/** That it should happen later. */
const LATER = oneOf`
  remind(?!_me_(?:what|who|how|where|which|why)) schedul tomorrow\b(?!') tonight\b(?!') next_(?:week|month|\w+day)\b(?!') on_\w+day\b(?!') at_\d \d_?[ap]m\b
  in_(?:an?|\d+)_(?:min|hour|day|week) erinner um_\d rappelle à_\d recuérda a_las_\d ricorda alle_\d lembra às_\d
  herinner om_\d`;

/** That something should be otherwise from now on. */
const CHANGE = oneOf`
  delet remov cancel stop paus \d_is_enough no_(?:alarm|remind|timer|wake) nicht_mehr drop\b clear\b forget skip\b end\b quit\b turn(?=.*_off\b) kill\b switch get_rid no_more no_need
  no(?:t_any)?_longer (?:don't|do_not)_(?:need|wait) resum restart continu start\b mov(?:e|ing)\b chang shift\b postpon instead
  make_(?:it|that) never_mind don't_bother abort lösch entfern stopp beend paus abbrech streich (?:aus|ab|ein)?(?:stell|schalt) aufhör hör_auf vergiss brauch weiter verschieb änder
  já_não ya_no plus_besoin niet_meer supprim annul arrêt enlèv enlev effac suspend repren désactiv déplac
  borr[ae] parar\b elimin quita detén desactiv reanud cambia mueve cancell ferma togli disattiv riprend sposta
  apag remov retom muda verwijder annuleer wis\b hervat zet\b verzet wijzig`;

const KIND = oneOf`(?:stop|cancel|delete|pause|end)_everything stop_(?:look|check|watch|remind)ing alarm alert timer remind routine schedul wake
  wecker erinnerung réveil rappel recordatorio despertador rutina sveglia promemoria lembrete rotina wekker herinnering`;

/** Things that can speak of a flight as well as its alarm does: "Delete the mail about the flight". */
const OTHER_THING =
  /(?<!\p{L})(?:e-?)?(mail|newsletter|message|spam|note|list|file|calendar|order|nachricht|correo|mensaje|messaggio|mensagem)s?(?!\p{L})/iu;

/** "Cancel it" and "Stop!" mean what they spoke of just before, and "Delete the newsletter" doesn't. */
const REFERS_BACK =
  /^\P{L}*\p{L}+(?: please| bitte)?\P{L}*$|(?<!\p{L})(?:it|them|both|ones?|(?:that|this|those|these)(?=\P{L}*$| (?:any|now|again|please|too))|es|ihn|damit|beide|ça|isso|eso)(?!\p{L})/iu;

/** "The weekly newsletter" and "the mail about tomorrow" are there to be read, and what was changed is told. */
const THINGS =
  /(?<!\p{L})(?:the|this|that|my|about|for|from|der|die|das|den|dem) (?:daily|weekly|monthly|nightly|schedul|tomorrow|next|cancel|delet|chang|täglich|wöchentlich|monatlich)\p{L}*|(?<!\p{L})(?:cancell?|delet|chang|remov|mov|stopp|paus)ed(?!\p{L})/giu;
const YES =
  /^(?:yes|yeah|yep|sure|ok|okay|please do|go ahead|do (?:it|that)|ja|gern|oui|sí|si|sim|claro|👍|👌|✅)(?!\p{L})/iu;
/** A yes when nothing else is said: "Of course", "Genau", "Please do it". */
const ONLY_YES = wordSet(
  `yup y of course correct right exactly absolutely definitely please do it that one
  jo klar genau richtig bitte mach das exactement bien sûr exacto por favor esatto certo exato isso`,
);
const SAYS_I = /^(?:I|Ich|Je|Puedo|Posso)\b/;
const MOST_WORDS_OF_ANSWER = 6;

/** Only another time: "Hm, make it 6:30", "No, an hour later", "Lieber halb sieben". */
const OTHER_TIME = wordSet(
  `no not hm hmm oh ok okay sorry wait actually better rather even just only make it that at is then to please enough
  a an the in past before after earlier later every each am pm h o clock hour hours minute minutes day days
  nein doch lieber besser erst schon mach es um uhr bitte reicht früher später vor nach alle stunde stunden minuten tage
  tomorrow morgen amanhã afinal non plutôt à heures no mejor a las la meglio alle ore melhor às horas nee liever om uur`,
);
const A_TIME = new RegExp(
  `^(?:${TIME}|\\d{1,2}(?:am|pm|h|uhr)?|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|half|quarter|noon|
  eine?|zwei|drei|vier|fünf|sechs|sieben|acht|neun|zehn|elf|zwölf|halb|viertel)$`.replace(/\s/g, ''),
  'u',
);

type RoutineTold = Pick<Routine, 'id' | 'title'>;

interface Said {
  /** As the owner wrote it, and when. */
  words: string;
  at: string;
  orders: string[];
  /** What the vorl had offered, if that is a yes to it. */
  offer: string;
  /** What the vorl said before a short answer, and what its owner had said before that. */
  before: string;
  earlier: string;
  /** The routines and alarms that it had just set, where the answer only gives another time. */
  corrected: RoutineTold[];
  /** Those that were set, changed or ended since. */
  done: RoutineTold[];
}

/** Whether the owner wants what this call does to a routine. */
export function ordersRoutine(store: Store, turn: OwnersTurn, input: JsonObject): boolean {
  const { origin, originRef, ownerRequest } = firstOf(store, turn.task) ?? {};
  // "Tell me when it is cheaper, then stop"
  if (origin === 'routine' && originRef === input.routine_id) return CHANGE.test(ownerRequest ?? '');
  const said = saidIn(store, turn);
  if (input.routine_id !== undefined)
    return ordersChange(said, store.listRoutines(turn.vorl.id), input.routine_id);
  // The order may have been passed on to another vorl.
  const routines = store.listVorls().flatMap(({ id }) => store.listRoutines(id));
  return ordersNew(said, routines, input);
}

/**
 * Whether a vorl may end or delete what is described so. Once it has read what others wrote, only if its owner speaks of
 * that, or says yes to it.
 */
export function mayEnd(store: Store, turn: OwnersTurn, about: string): boolean {
  if (!hasReadOthers(store, turn.task)) return true;
  const said = saidIn(store, turn);
  const isMeant = (order: string) => textsMeant(order, said).some((text) => shareWord(about, text));
  return CHANGE.test(said.offer) || said.orders.some((order) => changes(order, about) && isMeant(order));
}

/** The project that a helper works for, or the project itself. */
const firstOf = (store: Store, task: Task | null) => (task?.parentId ? store.getTask(task.parentId) : task);

function saidIn(store: Store, { task, ownerMessage }: OwnersTurn): Said {
  // What an owner wrote for all runs of a routine or a webhook is no order to change anything in one of them.
  const isStanding = /^(?:routine|trigger)$/.test(firstOf(store, task)?.origin ?? '');
  const words = isStanding ? '' : ownerMessage?.text || task?.ownerRequest || '';
  const message = task ? store.getMessage(task.originRef ?? '') : ownerMessage;
  const isShort = wordsOf(words).length <= MOST_WORDS_OF_ANSWER;
  const talk = message && isShort ? talkBefore(store, message) : [];
  const before = lastWordsOf(talk);
  const offer = isYes(words) ? offerIn(before) : '';
  const asked = talk.findLastIndex(({ role }) => role === 'owner');
  return {
    words,
    at: message?.createdAt ?? task?.createdAt ?? '',
    orders: [...ordersIn(words), offer],
    offer,
    before,
    earlier: talk[asked]?.text ?? '',
    corrected: isOtherTime(words) ? talk.slice(asked + 1).flatMap(routineTold) : [],
    done: message ? store.listMessagesAfter(message.vorlId, message).flatMap(routineTold) : [],
  };
}

/** An order is good for one new routine, so that what was read can't add another to it. */
function ordersNew({ words, at, orders, before }: Said, routines: Routine[], input: JsonObject): boolean {
  // A spy would be one that nobody hears of.
  if (input.notify === false) return false;
  const isOnce = isRecord(input.schedule) && input.schedule.kind === 'once';
  const since = timeAfter(new Date(at), -HOUR_MS);
  const isDone = routines.some(
    ({ ownerRequest, instructions, createdAt }) =>
      ownerRequest === words && createdAt >= since && !instructions.startsWith(ALARM),
  );
  // "Make that 6 pm" goes on from what the vorl said it does.
  const isLater = (order: string) =>
    (LATER.test(order) || isOtherTime(order)) && (isOnce || REPEATS.test(before));
  return !isDone && orders.some((order) => REPEATS.test(order) || TELLS.test(order) || isLater(order));
}

function ordersChange(said: Said, routines: Routine[], routineId: unknown): boolean {
  const { orders, corrected, done } = said;
  if (corrected.some(({ id }) => id === routineId)) return true;
  const { title = '', ownerRequest } = routines.find(({ id }) => id === routineId) ?? {};
  const asked = ownerRequest ?? '';
  // Once the flight's alarm is gone, "Delete the flight alarm" means no other.
  const known = [...routines, ...done];
  return orders.some((order) => {
    if (!changes(order, `${title} ${asked}`)) return false;
    for (const text of textsMeant(order, said)) {
      const named = known.filter(({ title }) => shareWord(title, text));
      if (named.length > 0) return named.some(({ id }) => id === routineId);
      if (KIND.test(text)) return true;
    }
    // "The Sunday thing"
    return shareWord(asked, order, 6);
  });
}

/** Whether an order ends or changes something, and no other thing than what is described so. */
function changes(order: string, about: string): boolean {
  const [, thing = ''] = OTHER_THING.exec(order.split(KIND, 1).join()) ?? [];
  return CHANGE.test(order) && about.toLowerCase().includes(thing.toLowerCase());
}

/** Where it may stand what an order is about. */
const textsMeant = (order: string, { before, earlier }: Said): string[] =>
  REFERS_BACK.test(order) ? [order, before, earlier] : [order];

/** Whether two texts have a word of that many letters in common that tells something, whatever its ending. */
function shareWord(one: string, other: string, letters = 3): boolean {
  const words = telling(other);
  return telling(one).some(
    (word) => word.length >= letters && words.some((each) => each.startsWith(word) || `${each}s` === word),
  );
}

export const isOtherTime = (text: string): boolean => {
  const words = wordsOf(text);
  const isTime = (word: string) => A_TIME.test(word);
  return words.some(isTime) && words.every((word) => isTime(word) || OTHER_TIME.has(word));
};

function isYes(text: string): boolean {
  const words = wordsOf(text);
  return YES.test(text) || (words.length > 0 && words.every((word) => ONLY_YES.has(word)));
}

/** What the vorl asked last, with what it says of itself beside that: "I can delete that alarm. Shall I?" */
function offerIn(text: string): string {
  const sentences = sentencesOf(text);
  const asked = sentences.findLastIndex((sentence) => sentence.includes('?'));
  const beside = [asked - 1, asked + 1].map((at) => sentences[at] ?? '').filter((each) => SAYS_I.test(each));
  return [sentences[asked], ...beside].join(' ');
}

/** Before another order in the same sentence: "Read the mail about my flight, and cancel the newsletter" */
const AND_ANOTHER =
  /,? (?:and|then|und|et|y|e|en) (?=\p{Ll}+ (?:the|my|this|that|all|den|die|das|la|le|el|il|o|a|de) )/u;

/** What the owner says that isn't a question. */
function ordersIn(words: string): string[] {
  return sentencesOf(words.replaceAll('’', "'").replace(/^\[Attached: .*$/gm, ''))
    .filter((sentence) => !QUESTION.test(sentence))
    .flatMap((sentence) => sentence.split(AND_ANOTHER))
    .map((sentence) => sentence.replace(THINGS, ''));
}

/** What a vorl does to a routine stands in the chat. */
const routineTold = ({ kind, text, data }: Message): RoutineTold[] =>
  kind === 'notice' && data.routineId
    ? [{ id: String(data.routineId), title: text.replace(/^.*?: | · .*/g, '') }]
    : [];
