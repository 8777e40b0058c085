// Where an owner asks for an alarm: "Remind me at 5 to call Ana", "I'm off to bed, wake me at 7". In a story, a list or a
// question, an alarm is only a word.

import { ordersIn, startingWith } from './requests.ts';

interface AlarmWords {
  /** How an alarm is ordered. */
  orders: string[];
  /** How somebody asks whether one is set. */
  isSet: string;
  noneSet: string;
}

const RINGS = '(?:alarm|timer|reminder|wake-?up call)s?';

const LANGUAGES: AlarmWords[] = [
  {
    orders: [
      'remind me (?:to|in|at|on|by|tomorrow|tonight|later|every|before|after)',
      'remind me (?:of|about|that) .* (?:at|in) (?:an?|half|\\d\\S*)',
      "(?:don't|do not) let me (?:forget to|oversleep)",
      'wake me(?! up (?:when|inside|before you)| when)',
      '(?:tell|ping|nudge|alert|get|give) me (?:up |a (?:shout|ping|nudge) )?(?:at \\d\\S*|in \\S+ (?:second|minute|hour)s?)',
      `(?:set|start|put|schedule|add|create) (?:me )?(?:an?|the|my|another) (?:\\S+ ){0,3}?${RINGS}(?=$|[,.!?]| (?:for|at|in|to|on|please|tomorrow|every|\\d))`,
      `${RINGS} (?:for|at|in) \\S+(?: \\S+){0,2}$`,
    ],
    isSet: `(?:(?:is|are) (?:my|the|that|an?) (?:\\S+ )?${RINGS} (?:\\S+ )?(?:set|on|running)|(?:did|have) you set (?:\\S+ ){1,3}${RINGS})`,
    noneSet: "No alarm is set yet. Tell me the time once more, and I'll set it.",
  },
  {
    orders: [
      'wecke? mich',
      'erinner[en]? mich (?:bitte )?(?:dar?an|an|in|um|morgen|heute|später)',
      '(?:stelle?|setze?|starte?) (?:\\S+ ){1,3}?(?:wecker|timer|alarm)',
      '(?:kannst|könntest|würdest) du mich .*(?:wecken|erinnern)',
      '(?:kannst|könntest|würdest) du .*(?:wecker|timer|alarm) .*stellen',
    ],
    isSet: '(?:ist|hast) .*(?:wecker|timer|alarm) .*gestellt',
    noneSet: 'Es ist noch kein Wecker gestellt. Sag mir die Uhrzeit noch einmal, dann stelle ich ihn.',
  },
  {
    orders: [
      'réveillez?-moi',
      "rappellez?-moi (?:de|d'\\p{L}+|dans|à|demain)",
      "(?:mets|mettez|règle|programme|lance)(?:-moi)? (?:une? |le |mon |l')(?:alarme|réveil|minuteur|rappel)",
      "(?:(?:peux|pourrais)-tu|tu peux|tu pourrais) (?:me réveiller|me rappeler (?:de|d'\\p{L}+|dans|à|demain)|(?:mettre|régler) (?:une? |le |mon )(?:alarme|réveil|minuteur|rappel))",
    ],
    isSet:
      '.*(?:alarme|réveil|minuteur) est[ -].*(?:réglé|mis|activé)|as-tu (?:réglé|mis) .*(?:alarme|réveil|minuteur)',
    noneSet: "Aucune alarme n'est encore réglée. Redis-moi l'heure, et je la règle.",
  },
  {
    orders: [
      'despiértame',
      'recuérdame (?:que|en|a las?|mañana|\\p{L}+[aei]r)',
      '(?:pon|ponme|programa|activa) (?:una?|la|el|mi) (?:alarma|temporizador|recordatorio|despertador)',
      '(?:me )?(?:puedes|podrías) (?:despertar|recordar)(?:me)?',
      '(?:puedes|podrías) (?:poner|programar)(?:me)? (?:una?|la|el|mi) (?:alarma|temporizador|recordatorio|despertador)',
    ],
    isSet: '(?:está|has) puest[ao] .*(?:alarma|despertador)|pusiste .*(?:alarma|despertador)',
    noneSet: 'Todavía no hay ninguna alarma puesta. Dime la hora otra vez y la pongo.',
  },
  {
    orders: [
      'acord[ae]-me|me acord[ae]',
      '(?:lembr[ae]-me|me lembr[ae]) (?:de|que|em|daqui|às|amanhã)',
      '(?:põe|ponha|coloc[ae]|defin[ae]|program[ae])(?:-me)? (?:um|o|meu) (?:alarme|temporizador|lembrete|despertador)',
      '(?:podes|pode|podias|poderia) (?:me )?(?:acordar|lembrar)(?:-me)?',
      '(?:podes|pode|podias|poderia) (?:pôr|colocar|definir) (?:um|o|meu) (?:alarme|temporizador|lembrete|despertador)',
    ],
    isSet:
      '(?:o|meu) .*(?:alarme|despertador) está (?:definido|ligado|posto)|(?:puseste|colocou) .*(?:alarme|despertador)',
    noneSet: 'Ainda não há nenhum alarme definido. Diga-me a hora outra vez, e eu defino-o.',
  },
];

const PATTERNS = LANGUAGES.map(({ orders, isSet, noneSet }) => ({
  order: startingWith(orders.join('|')),
  question: startingWith(isSet),
  noneSet,
}));

export interface AlarmRequest {
  /** "Remind me at 5 to call Ana" */
  words: string;
  /** Tells in the owner's language that no alarm is set. */
  noneSet: string;
}

export function alarmsAskedFor(text: string): AlarmRequest[] {
  return PATTERNS.flatMap(({ order, noneSet }) => ordersIn(text, order).map((words) => ({ words, noneSet })));
}

/** What tells that none is set, when the text asks whether one is; else null. */
export function asksForSetAlarm(text: string): string | null {
  return PATTERNS.find(({ question }) => ordersIn(text, question).length > 0)?.noneSet ?? null;
}
