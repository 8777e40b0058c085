// Where an owner asks for an alarm: "Remind me at 5 to call Ana", "I'm off to bed, wake me at 7". In a story, a list or a
// question, an alarm is only a word.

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
      "(?:mind )?(?:remind|wak)(?:e|ing)? me|don't let me (?:forget|oversleep)|(?:tell|ping|call) me (?:at \\d+|in \\S+ (?:minute|hour)s?)",
    set: "set|start|put|make|schedule|add|create|give me|i(?:'d like| need| want)",
    ALARM: '(?:alarm|timer|reminder|wake-?up call)s?',
    isSet: '(?:is|are) (?:\\S+ ){1,2}ALARM (?:\\S+ )?(?:set|on|running)|(?:did|have) you set .*ALARM',
    noneSet: "I have no alarm set for that. Tell me the time once more, and I'll set it.",
  },
  {
    tellMe: '(?:weck|erinner)\\w* (?:du )?mich|mich .*(?:wecken|erinnern)|(?:mir )?einen? ALARM .*stellen',
    set: 'stell\\w*|setze?|starte?|mach\\w*',
    ALARM: '(?:wecker|timer|alarm|erinnerung)',
    isSet: '(?:ist|hast) .*ALARM .*gestellt',
    noneSet: 'Dafür ist bei mir kein Wecker gestellt. Sag mir die Uhrzeit noch einmal, dann stelle ich ihn.',
  },
  {
    tellMe: '(?:réveille|rappelle)z?-moi|(?:tu )?me (?:réveille[rs]?|rappeler|rappelles?)',
    set: '(?:mets|mettre|règle|régler|programme|lance)(?:-moi)?',
    ALARM: "(?:l')?(?:alarme|réveil|minuteur|rappel)",
    isSet: '.*ALARM est .*(?:réglé|mis|activé)e?|(?:as-tu|tu as) (?:réglé|mis) .*ALARM',
    noneSet: "Je n'ai aucune alarme réglée pour ça. Redis-moi l'heure, et je la règle.",
  },
  {
    tellMe:
      '(?:despiérta|recuérda|despertar|recordar)me|me (?:(?:puedes|podrías) )?(?:despiertas|recuerdas|despertar|recordar)',
    set: 'pon(?:me|er)?|programar?|activar?',
    ALARM: '(?:alarma|temporizador|recordatorio|despertador)',
    isSet: '(?:está|has|pusiste) .*(?:puest[ao] )?ALARM',
    noneSet: 'No tengo ninguna alarma puesta para eso. Dime la hora otra vez y la pongo.',
  },
  {
    tellMe: '(?:acord|lembr)[ae]-me|me (?:acord|lembr)[ae]r?',
    set: '(?:põe|ponha|pôr|coloc\\w+|defin\\w+|program\\w+)(?:-me)?',
    ALARM: '(?:alarme|temporizador|timer|lembrete|despertador)',
    isSet: '.*ALARM está (?:definido|ligado|posto)|(?:puseste|coloc\\w+) .*ALARM',
    noneSet: 'Não tenho nenhum alarme definido para isso. Diga-me a hora outra vez, e eu defino-o.',
  },
];

/** "Remind me what Bob said" */
const RECALLS =
  ',? (?:again,? )?(?:what|who|how|why|where|which|of(?!.*\\d)|was|wer|wie|wo|ce que|qui|comment|qué|quién|cómo|a mi|o que|quem|como)(?!\\p{L})';

/** An "alarm clock" or a "reminder app" is none. */
const NO_PART =
  '(?=\\W*$|,| (?:for|at|in|on|to|that|please|tomorrow|tonight|every|auf|um|für|bitte|à|pour|dans|de|a|para|en|às|em|\\d+)(?!\\p{L}))';
const A = '(?:an?|eine?n?|une?|una|uma?)';

const PATTERNS = LANGUAGES.map(({ tellMe, set, ALARM, isSet, noneSet }) => ({
  order: startingWith(
    `(?:${tellMe.replace('ALARM', ALARM)})(?!${RECALLS})|(?:${set}) (?:\\S+ ){0,4}?${ALARM}${NO_PART}|(?<!\\p{L}.*)(?:${A} )?${ALARM}${NO_PART}`,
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

export function alarmsAskedFor(text: string): AlarmRequest[] {
  const found = PATTERNS.map(({ order, noneSet }) =>
    requestsIn(text, order).map((words) => ({ words, noneSet })),
  );
  // "Timer" is one in several languages.
  return found.find(({ length }) => length > 0) ?? [];
}

/** What tells that none is set, when the text asks whether one is; else null. */
export function asksForSetAlarm(text: string): string | null {
  return PATTERNS.find(({ question }) => requestsIn(text, question).length > 0)?.noneSet ?? null;
}
