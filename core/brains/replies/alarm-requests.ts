// Where an owner asks for an alarm: "Remind me at 5 to call Ana", "I'm off to bed, wake me at 7", "Tomorrow 7 am alarm". In a
// story, a tale or a question, an alarm is only a word.

import { ARTICLES, CALLS_OFF, SUBJECTS } from '../../tools/policy/order-words.ts';
import { withoutCourtesies } from '../../tools/policy/requests.ts';
import { partsOf, requests, SPEAKS_OF_WORDS } from './requests.ts';

interface AlarmWords {
  tellMe: string;
  alarm: string;
  /** Shows that it is this language. */
  own: string;
  noneSet: string;
  unchanged: string;
}

const LANGUAGES: AlarmWords[] = [
  {
    tellMe: '(?:weck|erinner)\\w* (?:du )?mich(?! (?:\\S+ )?nicht)|(?:mich .*)?(?:wecken|erinnern)',
    alarm: 'wecker|timer|alarm|erinnerung',
    own: 'mich|mir|mein\\w*|ein\\w*|den|auf|wecker',
    noneSet: 'Dafür ist bei mir kein Wecker gestellt. Wann soll er klingeln?',
    unchanged:
      'Deine bisherigen Wecker sind noch gestellt. Ändern kannst du sie auf meiner Seite, unter „Routines“.',
  },
  {
    tellMe: '(?:réveille|rappelle)z?-moi|me (?:réveille[rs]?|rappeler|rappelles?)',
    alarm: "(?:l')?(?:alarme|réveil|minuteur|rappel)",
    own: "moi|une|tu|réveil\\w*|minuteur|l'alarme",
    noneSet: "Je n'ai aucune alarme réglée pour ça. À quelle heure doit-elle sonner ?",
    unchanged: 'Tes alarmes d’avant sont encore réglées. Tu peux les changer sur ma page, sous « Routines ».',
  },
  {
    tellMe:
      '(?:despiérta|recuérda|avísa|despertar|recordar)me|me (?:despiertas|recuerdas|despertar|recordar)',
    alarm: 'alarma|temporizador|recordatorio|despertador',
    own: 'alarma|una?|recordatorio|(?:despiérta|recuérda|avísa)me',
    noneSet: 'No tengo ninguna alarma puesta para eso. ¿A qué hora debe sonar?',
    unchanged: 'Tus alarmas de antes siguen puestas. Puedes cambiarlas en mi página, en “Routines”.',
  },
  {
    tellMe: '(?:acord|lembr)[ae]r?-me|me (?:acord|lembr)[ae]r?',
    alarm: 'alarme|temporizador|timer|lembrete|despertador',
    own: 'alarme|uma|põe|lembr\\S*|acord\\S*|despertador',
    noneSet: 'Não tenho nenhum alarme definido para isso. A que horas deve tocar?',
    unchanged:
      'Os teus alarmes anteriores continuam definidos. Podes alterá-los na minha página, em “Routines”.',
  },
  {
    tellMe:
      "(?:remi?n?d|wake?) me(?: up)?|be (?:reminded|woken)|don't let me|(?<timed>(?:(?:tell|ping|call) me|get me up|give me an? \\S+)(?= (?:at|in) )|set (?:one|another)(?= (?:for|at|in) ))",
    alarm: '(?:al(?:ar|ra|r)m|timer|reminder|wake-?up call)s?',
    own: '.*',
    noneSet: 'I have no alarm set for that. What time should it ring?',
    unchanged: 'Your earlier alarms are still set. You can change them on my page, under Routines.',
  },
];

export const anyOf = (words: string) => new RegExp(`(?<!\\p{L})(?:${words})(?!\\p{L})`, 'iu');

const all = (words: 'tellMe' | 'alarm') => LANGUAGES.map((language) => language[words]).join('|');
const WISH = anyOf(`(?<tellMe>${all('tellMe')})|(?:${all('alarm')})(?!.* (?:is|are|was|would) )`);

/** How an order begins to end an alarm. */
export const ENDS = [
  'cancel\\p{L}*|cancél\\p{L}*|delete|remove|clear(?= \\S)|scrap|scratch|undo|unset|disable|get rid of|kill|drop|skip|end(?= \\S)|stop(?= \\S)|forget|never ?mind|(?:turn|switch|shut)(?=.* off)',
  "no need|no(?= (?:more )?(?:alarm|timer|reminder))|(?:don't|do not|won't|no longer) (?:need|want|wake|remind)",
  'vergiss|lösch\\p{L}*|(?:stell|schalt|mach)e?(?=.* (?:aus|ab)\\W*$)|keinen? (?=wecker|timer|alarm)|weck mich nicht',
  'annule\\p{L}*|supprime\\p{L}*|enlève|enlever|étein\\p{L}*|arrête\\p{L}*|désactive\\p{L}*|laisse tomber|oublie',
  'borra\\p{L}*|bórra\\p{L}*|quita\\p{L}*|quíta\\p{L}*|elimina\\p{L}*|apaga\\p{L}*|apága\\p{L}*|desactiva\\p{L}*|olvída\\p{L}*|desliga\\p{L}*|esquece|deixa',
].join('|');

/** What stands before an alarm that is told of, asked about or called off. */
const TELLS = anyOf(
  `^(?!i(?:'d like| want| need) )(?:${SUBJECTS}|${ARTICLES})|${CALLS_OFF}|off|stopp\\w*|${ENDS}|you|that|he|she|if|how|wh\\p{L}+|is|do|does|did|should|was|wie`,
);
/** "On Friday at three wake me" */
const SHORT = /^(?:\S+ ){0,4}$/;

/** Follows a wish that needs no time: "Set an alarm", "Remind me to call Ana", but not "Remind me what Ana said". */
const PLAINLY = anyOf(
  `^(?:\\W*$|,? (?:\\d.*|every|each|the day|early|in time|to|that|for|forget|about|when|before|after|soon|later|at|half|quarter|noon|on|in (?=.*\\d|an? |half )|today|tonight|tomorrow|daran|an|auf|für|jede[nrs]?|morgen|chaque|cada|todas|todos|de|d'\\S+|que|à|pour|demain|a las|para|mañana|às|amanhã|\\p{L}+r))`,
);

/** "Is my alarm set?" */
const IS_SET = anyOf(
  "^(?:(?:(?:is|are) (?:my|the|an?)|(?:did|have) you|ist|hast du|mon|l'|as-tu|tu as|está|has|o|meu) .*(?:set|on\\W*$|running|gestellt|réglée?|mise?|activée?|puest[ao]|definido|ligado)|pusiste|puseste)",
);

export interface AlarmRequest {
  /** "Remind me at 5 to call Ana" */
  words: string;
  /** Else it is only one if its time is understood. */
  isPlain: boolean;
}

export const alarmsAskedFor = (text: string): AlarmRequest[] => partsOf(text).flatMap(alarmsIn);

export const asksForAlarm = (text: string) => alarmsAskedFor(text).some(({ isPlain }) => isPlain);

/** What follows a request belongs to it, and so does a time before it: "Tomorrow at 8, please wake me". */
function alarmsIn(parts: string[]): AlarmRequest[] {
  const found: AlarmRequest[] = [];
  let before = '';
  for (const part of parts) {
    const last = found.at(-1);
    const words = withoutCourtesies(part).replace(/^don['’]?t forget to /i, '');
    // "Set a timer for the eggs, set one for 7 minutes"
    const request = last && /^set one /i.test(words) ? null : alarmIn(words);
    if (request) found.push({ ...request, words: before + words });
    else if (last) last.words += ` ${part}`;
    before = request || last || !words || TELLS.test(words) ? '' : `${before}${part} `;
  }
  return found.map((request) => ({ ...request, isPlain: request.isPlain && !request.words.includes('?') }));
}

function alarmIn(words: string): { isPlain: boolean } | null {
  const found = WISH.exec(words);
  if (!found) return null;
  const before = words.slice(0, found.index);
  const goesOn = PLAINLY.test(words.slice(found.index + found[0].length));
  const isTold = !SHORT.test(before) || TELLS.test(before) || SPEAKS_OF_WORDS.test(before);
  if (isTold || !(goesOn || found.groups?.tellMe)) return null;
  // "I need an alarm for my house"
  return { isPlain: goesOn && !found.groups?.timed && !/^i /i.test(before) };
}

export const asksForSetAlarm = (text: string) =>
  requests(text).some((request) => IS_SET.test(request) && WISH.test(request));

const languageOf = (text: string) => LANGUAGES.find(({ own }) => anyOf(own).test(text));

/** Tells, in the language of a text, that no alarm is set. */
export const noneSet = (text: string) => languageOf(text)?.noneSet ?? '';

/** Tells that what was set still rings. */
export const unchanged = (text: string) => languageOf(text)?.unchanged ?? '';
