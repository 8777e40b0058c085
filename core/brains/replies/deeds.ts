// Notices a reply that tells an order again as a fact: "Lock the front door", "It's locked". What a vorl does in words comes
// out otherwise: whoever wants a joke hears one, and not "Your joke is told".

import { withoutAccents, wordSet, wordsOf } from '../../foundation/text/text.ts';
import { ARTICLES, BESIDE, CONDITIONS, KANNST_DU, NO_ORDERS } from '../../tools/policy/order-words.ts';
import { ordersIn } from '../../tools/policy/owners-say.ts';
import { beginningWith, END, says } from '../../tools/policy/requests.ts';
import { KINDS as RINGS, SMALL_WORDS, TIMES } from '../../tools/policy/routine-words.ts';
import { LONGEST_REQUEST } from './requests.ts';

/** So far into a reply is looked for it. */
const BEGINNING = 400;

const IS = wordSet(
  `is are was were been s re has have ve ist sind wurde wurden habe steht est sont ai esta estan es son he ho sono foi tenho staat heb`,
);
const FILLS = wordSet(
  `and gone ahead went already always sure fine great good right yes okay course will here there too gerne klar jetzt deine schon haben
  voila deja bien votre claro ahora bueno certo ecco subito agora hebben
  one two three four five six seven eight nine ten noon euro euros dollars years`,
);
const DONE = wordSet(
  `done finished completed successful paid bought sold erledigt unterwegs fertig gemacht fait payee pris hecho listo
  fatto chiusa chiuso spenta spento feito pronto gedaan klaar`,
);
/** "Turn off the oven", "It's off" */
const WAYS = wordSet('on off up down in out an aus auf zu ab ein aan uit dicht');
/** "The table is reserved", "Ich habe den Termin abgesagt" */
const PARTICIPLE =
  /(?:ed|ées?|és?|[aiu][dt][oa]s?)$|^(?:ab|an|auf|aus|ein|zu|um|uit|aan|op)?ge\p{L}+(?:t|e?n|d)$/u;

/** Neither "I'm not done" nor "If it is locked", "You could pay it online" or "Here is your cat". */
const IS_OTHERWISE = says(
  "\\p{L}+n't|no|not|never|nothing|cannot|nicht|nichts|kein\\p{L}*|pas|rien|nada|não|non|niet|geen|can|could|should|have to|need to|must",
);
const LEADS_ELSEWHERE = beginningWith(
  `\\W*(?:here(?:'s)?|hier|voici|aquí|ecco|aqui|to|if|when|before|once|let's|zum|um|wenn|pour|si|para|per|se|om|als|you(?! (?:are|will|have)))${END}`,
);
const SPEAKS_OF_ITSELF = says("i'll|i will|i'm|i am|ich|je|ik");

/** "Lock the door", "Turn off the oven", "Buy two tickets", but not "Rent paid" or "Dentist on Friday" */
const HAS_VERB = beginningWith(
  `(?:add|buy|cancel|delete|lock|order|pay|put|renew|send|switch|turn|unlock|überweise?)${END}|\\S+ (?:(?:away|back|down|off|on|out|up) )?(?:${ARTICLES}|me|an?|some|more|all|both|\\d+|two|three|four|ein\\p{L}*|mehr|mich|mir|une?|una?|des|du|más|uma?|een|de|meer)${END}|(?:${KANNST_DU})${END}`,
);
/** How the vorl talks and thinks is up to itself: "Keep it short", "Call me Sam", "Close your eyes". */
const IS_FOR_WORDS = beginningWith(
  `(?:be|call|choose|enjoy|forget|hold|keep|learn|meet|pick|roll|say|speak|talk|think|use|wish|denk|vergiss|wähle?|pens[ae]|piensa|\\S+ (?:it|this|that|me(?! (?:an?|up|in|out|off) )|your|yourself|dein\\p{L}*|ton|ta|tes|tus?))${END}`,
);
/** What comes of these can be read: "Your weekend is planned" stands above the plan. */
const MAKES_WORDS = beginningWith(
  `(?:write|draft|plan|research|create|design|prepare|build|compose|collect|gather|investigate|analy[sz]e|review|monitor|track|explore|evaluate|(?:put|work|figure) (?:together|out)|open .*(?:album|article|chat|file|folder|link|mail|page|site|tab|video|website)s?|make(?! an? (?:\\S+ )?(?:appointment|booking|payment|reservation|transfer))|mache? (?:mir )?ein\\p{L}*|schreibe?|plane?|erstelle?|entwirf|recherchiere?|sammle|écris|rédige|planifie|crée|prépare|fais|escribe|planifica|crea|prepara|haz|investiga|scrivi|pianifica|fai|escreve|planeia|cria|faz|pesquisa|schrijf|maak)${END}`,
);
const SPEAKS_OF_WORDS = says(
  'sa(?:id|ys)|(?:word|sentence|paragraph|verse|line|text|title|topic|subject|joke|emoji|point|tone|question|answer|eye|system|quiz|poem|song|report|document|article|essay|letter)s?|stor(?:y|ies)|augen|yeux|ojos|occhi|olhos|ogen',
);
const TELLS = beginningWith(
  `(?:${NO_ORDERS}|${BESIDE}|${CONDITIONS}|while|back|one|two|three|after|before|until|since|without|as|like|hab|bin|bought|built|found|got|lost|made|paid|sent|sold|won)${END}`,
);
/** Kelvo looks after alarms elsewhere. A house has others. */
const RINGS_ITSELF = new RegExp(
  `(?:${RINGS.replace('schedule', '').trim().split(/\s+/).join('|')})(?! system)`,
  'i',
);

/** Whether a reply says that something is done, or will be, which the owner's message orders. */
export function claimsDeed(asked: string, reply: string): boolean {
  const clauses = reply
    .slice(0, BEGINNING)
    .split(/(?<=[.!?;:,–—…])\s+|\n+| (?=(?:and|so|und|et|y|e) )/)
    .filter((clause) => !/[?:]$/.test(clause) && !IS_OTHERWISE(clause) && !LEADS_ELSEWHERE.test(clause));
  const [own = ''] = asked.split(/:(?:\s|$)/, 1);
  const lines = own.length > LONGEST_REQUEST ? [] : own.split('\n');
  return lines
    .flatMap(ordersIn)
    .filter(isDeed)
    .some((order) => clauses.some((clause) => tellsAsDone(order, clause)));
}

const isDeed = (order: string): boolean =>
  HAS_VERB.test(order) &&
  ![IS_FOR_WORDS, MAKES_WORDS, TELLS].some((others) => others.test(order)) &&
  !SPEAKS_OF_WORDS(order.replace(/^\S+/, '')) &&
  !RINGS_ITSELF.test(order);

function tellsAsDone(order: string, clause: string): boolean {
  const [verb = '', ...things] = wordsOf(order);
  const words = wordsOf(clause);
  // "Sleep well" "Sleep well, too!"
  if (words[0] === verb) return false;
  // "Lights out!"
  const isFact = words.some((word) => IS.has(withoutAccents(word))) || WAYS.has(words.at(-1) ?? '');
  const told = words.filter(isTelling);
  if (told.length === 0)
    return isFact && words.length > 1 && words.some((word) => WAYS.has(word) && goesThatWay(order, word));

  const isVerb = (word: string) => isFormOf(verb, word);
  // "Coffee time", "Done!"
  const isLong = things.length > 1;
  const isDone = (word: string) =>
    (isLong && DONE.has(withoutAccents(word))) || (word !== verb && !word.endsWith('ing') && isVerb(word));
  const isThing = (word: string) => things.some((thing) => isTelling(thing) && isFormOf(thing, word));
  return (
    (isFact || told.some(isDone) || SPEAKS_OF_ITSELF(clause)) &&
    told.some((word) => isDone(word) || isThing(word)) &&
    told.every(
      (word) => [isVerb, isDone, isThing].some((is) => is(word)) || (isFact && PARTICIPLE.test(word)),
    )
  );
}

/** Also "Kannst du das Licht ausmachen" */
const goesThatWay = (order: string, way: string): boolean =>
  wordsOf(order).some((word) => word === way || (way.length > 2 && word.startsWith(way)));

function isTelling(word: string): boolean {
  const plain = withoutAccents(word);
  if (DONE.has(plain)) return true;
  if (word.length < 3 || /\d/.test(word) || TIMES.test(word)) return false;
  return ![SMALL_WORDS, FILLS, IS].some((words) => words.has(plain));
}

/** "Lock" and "locked", "schließ" and "abgeschlossen", "Vertrag" and "Handyvertrag" */
function isFormOf(one: string, other: string): boolean {
  const [short = '', long = ''] = [one, other].toSorted((a, b) => a.length - b.length);
  if (short.length > 3 ? long.includes(short) : long.startsWith(short) && long.length < short.length + 6)
    return true;
  const [a = '', b = ''] = [one, other].map(consonantsOf);
  const shortest = Math.min(a.length, b.length);
  const same = shortest > 4 ? 4 : 3;
  return shortest > 2 && a.slice(0, same) === b.slice(0, same);
}

const consonantsOf = (word: string): string =>
  withoutAccents(word)
    .replace(/^(?:ab|auf|aus|an|ein|zu)?ge(?=[^aeiou])/, '')
    .replace(/(?<=.)[aeiouy]/g, '');
