// Where an owner asks for an alarm: "Remind me at 5 to call Ana", "I'm off to bed, wake me at 7". In a story, a list or a
// question, an alarm is only a word.

import { COURTESIES, PLEASE } from '../../tools/policy/order-words.ts';
import { requestsIn, startingWith } from './requests.ts';

interface AlarmWords {
  tellMe: string;
  /** What an owner wants to happen to an ALARM. */
  set: string;
  ALARM: string;
  /** How they ask whether it has happened. */
  isSet: string;
  noneSet: string;
}

const LANGUAGES: AlarmWords[] = [
  {
    tellMe:
      "(?:mind )?(?:remind|wak)(?:e|ing)? me|get me up|don't let me (?:forget|oversleep)|(?:tell|ping|call) me (?:at \\d+|in \\S+ (?:minute|hour)s?)",
    set: "set|start|put|make|schedule|add|create|give me|i(?:'d like| need| want)",
    ALARM: '(?:alarm|timer|reminder|wake-?up call)s?',
    isSet: '(?:is|are) (?:\\S+ ){1,2}ALARM (?:\\S+ )?(?:set|on|running)|(?:did|have) you set .*ALARM',
    noneSet: 'I have no alarm set for that. What time should it ring?',
  },
  {
    tellMe: '(?:weck|erinner)\\w* (?:du )?mich|mich .*(?:wecken|erinnern)|(?:mir )?einen? ALARM .*stellen',
    set: 'stell\\w*|setze?|starte?|mach\\w*',
    ALARM: '(?:wecker|timer|alarm|erinnerung)',
    isSet: '(?:ist|hast) .*ALARM .*gestellt',
    noneSet: 'Dafür ist bei mir kein Wecker gestellt. Wann soll er klingeln?',
  },
  {
    tellMe: '(?:réveille|rappelle)z?-moi|(?:tu )?me (?:réveille[rs]?|rappeler|rappelles?)',
    set: '(?:mets|mettre|règle|régler|programme|lance)(?:-moi)?',
    ALARM: "(?:l')?(?:alarme|réveil|minuteur|rappel)",
    isSet: '.*ALARM est .*(?:réglé|mis|activé)e?|(?:as-tu|tu as) (?:réglé|mis) .*ALARM',
    noneSet: "Je n'ai aucune alarme réglée pour ça. À quelle heure doit-elle sonner ?",
  },
  {
    tellMe:
      '(?:despiérta|recuérda|despertar|recordar)me|avísame(?= en | a las? )|me (?:(?:puedes|podrías) )?(?:despiertas|recuerdas|despertar|recordar)',
    set: 'pon(?:me|er)?|programar?|activar?',
    ALARM: '(?:alarma|temporizador|recordatorio|despertador)',
    isSet: '(?:está|has|pusiste) .*(?:puest[ao] )?ALARM',
    noneSet: 'No tengo ninguna alarma puesta para eso. ¿A qué hora debe sonar?',
  },
  {
    tellMe: '(?:acord|lembr)[ae]r?-me|me (?:acord|lembr)[ae]r?',
    set: '(?:põe|ponha|pôr|coloc\\w+|defin\\w+|program\\w+)(?:-me)?',
    ALARM: '(?:alarme|temporizador|timer|lembrete|despertador)',
    isSet: '.*ALARM está (?:definido|ligado|posto)|(?:puseste|coloc\\w+) .*ALARM',
    noneSet: 'Não tenho nenhum alarme definido para isso. A que horas deve tocar?',
  },
];

/** "Remind me what Bob said" */
const RECALLS =
  ',? (?:again,? )?(?:what|who|how|why|where|which|(?:of|with|la|el|l[ao]s|tu|ton|ta|(?<!mich )um)(?!.*(?:\\d| (?:at|in|a las?|en|à|dans|às|em) ))|was|wer|wie|wo|ce que|qui|comment|qué|quién|cómo|a mi|o que|quem|como)(?!\\p{L})';

/** An "alarm clock" or a "reminder app" is none. */
const NO_PART = `(?=\\W*$|,| (?:for|at|in(?= \\S*\\d| an?| half| the (?:morning|afternoon|evening))|on|to|that|thx|thanks|tomorrow|tonight|every|auf|um|für|à|pour|dans|de|a|para|en|às|em|${PLEASE})(?!\\p{L})| \\d)`;
const A = '(?:an?|eine?n?|une?|una|uma?)';

/** Words of a time, which may stand first: "Tomorrow at 7 wake me", "10 minute timer". */
const TIME = [
  "\\d\\S*|half|an?|at|in|on|by|every|each|this|next|[ap]m|o'clock|hours?|min(?:ute)?s?|to(?:day|night|morrow)|morning|afternoon|evening|noon",
  '(?:week)?days?|weekends?|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve',
  'um|heute|morgen|früh|abend|jeden|tag|uhr|minuten|stunden?|einer|halben|à|demain|matin|soir|dans|heures?|une',
  'a|las?|mañana|en|de|por|minutos?|horas?|às|amanhã|em|daqui|da|manhã|uma?',
].join('|');
const FIRST = `(?:(?:${TIME}),? )*`;

/** In a list or a story, an alarm is only a word. */
const AT_START = `(?<=^(?:[^\\p{L}]|(?:${COURTESIES})(?!\\p{L}))*)`;

const PATTERNS = LANGUAGES.map(({ tellMe, set, ALARM, isSet, noneSet }) => ({
  order: startingWith(
    [
      `${FIRST}(?:(?:${COURTESIES}|${PLEASE}),? )*(?:${tellMe.replace('ALARM', ALARM)})(?!${RECALLS})`,
      `${FIRST}(?:${set}) (?:\\S+ ){0,4}?${ALARM}${NO_PART}`,
      `${AT_START}(?:${A} )?${ALARM}${NO_PART}`,
      `${FIRST}(?:\\d\\S*|half) ${FIRST}${ALARM}${NO_PART}`,
    ].join('|'),
  ),
  question: startingWith(isSet.replaceAll('ALARM', ALARM)),
  noneSet,
}));

export interface AlarmRequest {
  /** "Remind me at 5 to call Ana" */
  words: string;
  /** Tells in the owner's language that no alarm is set. */
  noneSet: string;
}

/** Each with a letter left out, or two in the wrong order. */
const TYPOS = ['remind', 'alarm'].map((word) => {
  const wrong = [...word].flatMap((letter, at) => {
    const [before, after] = [word.slice(0, at), word.slice(at + 1)];
    return [before + after, before + after.charAt(0) + letter + after.slice(1)];
  });
  return { word, typo: new RegExp(`\\b(?:${wrong.join('|')})\\b`, 'gi') };
});

export function alarmsAskedFor(text: string): AlarmRequest[] {
  const spelled = TYPOS.reduce((said, { word, typo }) => said.replace(typo, word), text);
  const found = PATTERNS.map(({ order, noneSet }) =>
    requestsIn(spelled, order).map((words) => ({ words, noneSet })),
  );
  // "Timer" is one in several languages.
  return found.find(({ length }) => length > 0) ?? [];
}

const ENDS = startingWith(
  `(?:cancel|delete|remove|stop|clear|(?:turn|switch) off|lösch\\w*|stopp\\w*|annule|supprime|cancela|borra|quita|apaga|desliga) (?:\\S+ ){0,4}?(?:${LANGUAGES.map(({ ALARM }) => ALARM).join('|')})`,
);

/** "Cancel the alarm" */
export const asksToEndAlarm = (text: string) => requestsIn(text, ENDS).length > 0;

/** What tells that none is set, when the text asks whether one is; else null. */
export function asksForSetAlarm(text: string): string | null {
  return PATTERNS.find(({ question }) => requestsIn(text, question).length > 0)?.noneSet ?? null;
}
