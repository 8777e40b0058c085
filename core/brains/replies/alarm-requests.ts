// Where an owner asks for an alarm: "Remind me at 5 to call Ana", "I'm off to bed, wake me at 7", "Tomorrow 7 am alarm". In a
// story, a tale or a question, an alarm is only a word.

import { ARTICLES, CALLS_OFF, SUBJECTS } from '../../tools/policy/order-words.ts';
import { withoutCourtesies } from '../../tools/policy/requests.ts';
import { partsOf, requests, SPEAKS_OF_WORDS } from './requests.ts';

interface AlarmWords {
  tellMe: string;
  ALARM: string;
  noneSet: string;
}

const LANGUAGES: AlarmWords[] = [
  {
    tellMe:
      "(?:remi?n?d|wake?) me(?: up)?|be (?:reminded|woken)|don't let me|(?<timed>(?:(?:tell|ping|call) me|get me up|give me an? \\S+)(?= (?:at|in) ))",
    ALARM: '(?:al(?:ar|ra|r)m|timer|reminder|wake-?up call)s?',
    noneSet: 'I have no alarm set for that. What time should it ring?',
  },
  {
    tellMe: '(?:weck|erinner)\\w* (?:du )?mich(?! nicht)|(?:mich .*)?(?:wecken|erinnern)',
    ALARM: '(?:wecker|timer|alarm|erinnerung)',
    noneSet: 'Dafür ist bei mir kein Wecker gestellt. Wann soll er klingeln?',
  },
  {
    tellMe: '(?:réveille|rappelle)z?-moi|me (?:réveille[rs]?|rappeler|rappelles?)',
    ALARM: "(?:l')?(?:alarme|réveil|minuteur|rappel)",
    noneSet: "Je n'ai aucune alarme réglée pour ça. À quelle heure doit-elle sonner ?",
  },
  {
    tellMe:
      '(?:despiérta|recuérda|avísa|despertar|recordar)me|me (?:despiertas|recuerdas|despertar|recordar)',
    ALARM: '(?:alarma|temporizador|recordatorio|despertador)',
    noneSet: 'No tengo ninguna alarma puesta para eso. ¿A qué hora debe sonar?',
  },
  {
    tellMe: '(?:acord|lembr)[ae]r?-me|me (?:acord|lembr)[ae]r?',
    ALARM: '(?:alarme|temporizador|timer|lembrete|despertador)',
    noneSet: 'Não tenho nenhum alarme definido para isso. A que horas deve tocar?',
  },
];

const anyOf = (words: string) => new RegExp(`(?<!\\p{L})(?:${words})(?!\\p{L})`, 'iu');

const PATTERNS = LANGUAGES.map(({ tellMe, ALARM, noneSet }) => ({
  wish: anyOf(`(?<tellMe>${tellMe})|${ALARM}(?!.* (?:is|are|was|would) )`),
  noneSet,
}));

const OFF = `${CALLS_OFF}|delete|remove|clear|off|lösch\\w*|stopp\\w*|annule|supprime|borra|quita|apaga|desliga`;
const ENDS = anyOf(`(?:${OFF}) (?:\\S+ ){0,4}?(?:${LANGUAGES.map(({ ALARM }) => ALARM).join('|')})`);

/** What stands before an alarm that is told of, asked about or called off. */
const TELLS = anyOf(
  `^(?!i(?:'d like| want| need) )(?:${SUBJECTS}|${ARTICLES})|${OFF}|you|that|he|she|if|how|wh\\p{L}+|is|do|does|did|should|was|wie`,
);
/** "On Friday at three wake me" */
const SHORT = /^(?:\S+ ){0,4}$/;

/** Follows a wish that needs no time: "Set an alarm", "Remind me to call Ana", but not "Remind me what Ana said". */
const PLAINLY = anyOf(
  `^(?:\\W*$|,? (?:\\d.*|to|that|for|forget|about|when|before|after|soon|later|at|half|quarter|noon|on|in (?=.*\\d|an? |half )|today|tonight|tomorrow|daran|an|auf|für|morgen|de|d'\\S+|que|à|pour|demain|a las|para|mañana|às|amanhã|\\p{L}+r))`,
);

/** "Is my alarm set?" */
const IS_SET = anyOf(
  "^(?:(?:is|are) (?:my|the|an?)|(?:did|have) you|ist|hast du|mon|l'|as-tu|tu as|está|has|pusiste|o|meu|puseste) .*(?:set|on|running|gestellt|réglée?|mise?|activée?|alarma|definido|alarme)",
);

export interface AlarmRequest {
  /** "Remind me at 5 to call Ana" */
  words: string;
  /** Else it is only one if its time is understood. */
  isPlain: boolean;
  /** Tells in the owner's language that no alarm is set. */
  noneSet: string;
}

export const alarmsAskedFor = (text: string): AlarmRequest[] => partsOf(text).flatMap(alarmsIn);

export const asksForAlarm = (text: string) => alarmsAskedFor(text).some(({ isPlain }) => isPlain);

/** What follows a request belongs to it, and so does a time before it: "Tomorrow at 8, please wake me". */
function alarmsIn(parts: string[]): AlarmRequest[] {
  const found: AlarmRequest[] = [];
  let before = '';
  for (const part of parts) {
    const last = found.at(-1);
    const words = withoutCourtesies(part);
    const request = alarmIn(words);
    if (request) found.push({ ...request, words: before + words });
    else if (last) last.words += ` ${part}`;
    before = request || last || !words || TELLS.test(words) ? '' : `${before}${part} `;
  }
  return found.map((request) => ({ ...request, isPlain: request.isPlain && !request.words.includes('?') }));
}

function alarmIn(words: string): Omit<AlarmRequest, 'words'> | null {
  for (const { wish, noneSet } of PATTERNS) {
    const found = wish.exec(words);
    if (!found) continue;
    const before = words.slice(0, found.index);
    const after = words.slice(found.index + found[0].length);
    const isPlain = !found.groups?.timed && PLAINLY.test(after);
    const isTold = !SHORT.test(before) || TELLS.test(before) || SPEAKS_OF_WORDS.test(before);
    if (!isTold && (isPlain || found.groups?.tellMe)) return { isPlain, noneSet };
  }
  return null;
}

/** "Cancel the alarm" */
export const asksToEndAlarm = (text: string) => requests(text).some((request) => ENDS.test(request));

/** What tells that none is set, when the text asks whether one is; else null. */
export function asksForSetAlarm(text: string): string | null {
  const asked = requests(text).filter((request) => IS_SET.test(request));
  return PATTERNS.find(({ wish }) => asked.some((request) => wish.test(request)))?.noneSet ?? null;
}
