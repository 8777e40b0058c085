// Times as people say them, in English words and digits. Known are those of English, German, French, Spanish and Portuguese,
// and a few of Italy and the Netherlands.

/** One word, since "after tomorrow" could be any day. */
export const IN_TWO_DAYS = 'overmorrow';

/**
 * Each key is the English that the words of its value become. They are split at blanks, so a
 * phrase of several words can't stand here and has a pattern of its own. They must be in lower
 * case, as the text is by then.
 */
const WORDS: Record<string, string> = {
  [IN_TWO_DAYS]: 'übermorgen après-demain',
  in: 'dans en em',
  an: 'einer eine une una uma',
  half: 'halben demi-heure',
  seconds: 'sekunden secondes segundos',
  minutes: 'minuten minute minutos minuto',
  hours: 'stunden stunde heures heure horas hora',
  day: 'tag jour día dia giorno dag',
  days: 'tage tagen jours días dias giorni dagen',
  tomorrow: 'morgen demain mañana amanhã domani',
  morning: 'früh morgens matin matins madrugada mañanas manhã manhãs mattina ochtend',
  noon: 'mittag mittags midi mediodía meio-dia',
  afternoon: 'nachmittag nachmittags après-midi tarde',
  evening: 'abend abends soir soirs noche noches noite noites avond',
  night: 'nacht nachts',
  midnight: 'mitternacht minuit medianoche meia-noite',
  '15 minutes': 'viertelstunde',
  wake: 'weck wecke wecken réveille réveille-moi réveiller despiértame despierta despiertes despertar despertarme acorda acorde acorda-me acorde-me acordar acordar-me',
  later: 'später',
  earlier: 'früher',
  weekday: 'workday werktag',
  weekdays: 'workdays werktags werktage wochentags',
  every: 'jeden jede chaque tous toutes cada todos todas ogni tutti tutte elke iedere',
  daily: 'täglich dagelijks',
  'every night': 'nightly allabendlich',
  week: 'woche semaine semana settimana',
  weeks: 'wochen semaines semanas settimane weken',
  monday: 'montag montags lundi lundis lunes segunda segundas segunda-feira lunedì maandag',
  tuesday: 'dienstag dienstags mardi mardis martes terça terças terça-feira martedì dinsdag',
  wednesday: 'mittwoch mittwochs mercredi mercredis miércoles quarta quartas quarta-feira mercoledì woensdag',
  thursday: 'donnerstag donnerstags jeudi jeudis jueves quinta quintas quinta-feira giovedì donderdag',
  friday: 'freitag freitags vendredi vendredis viernes sexta sextas sexta-feira venerdì vrijdag',
  saturday: 'samstag samstags samedi samedis sábado sábados sabato zaterdag',
  sunday: 'sonntag sonntags dimanche dimanches domingo domingos domenica zondag',
  // These turn what follows into another time.
  after: 'pasado nach après después depois',
  before: 'vor avant antes moins menos',
  months: `januar februar märz mai juni juli oktober dezember janvier février mars avril juin juillet août septembre octobre
    novembre décembre enero febrero marzo abril mayo junio julio agosto septiembre octubre noviembre diciembre janeiro
    fevereiro março maio junho julho setembro outubro novembro dezembro`,
};

/**
 * "Once" is missing, as it would turn the English "once" into 11; `inEnglish` takes it for a
 * number just after "las".
 */
const NUMBERS: Record<string, string> = {
  1: 'eins',
  2: 'zwei deux dos dois duas',
  3: 'drei trois tres três',
  4: 'vier quatre cuatro quatro',
  5: 'fünf cinq cinco',
  6: 'sechs six seis',
  7: 'sieben sept siete sete',
  8: 'acht huit ocho oito',
  9: 'neun neuf nueve nove',
  10: 'zehn dix diez dez',
  11: 'elf onze',
  12: 'zwölf douze doce doze',
  15: 'fünfzehn quinze quince',
  20: 'zwanzig vingt veinte vinte',
  25: 'fünfundzwanzig vingt-cinq veinticinco',
  30: 'dreißig dreissig trente treinta trinta',
  40: 'vierzig quarante cuarenta quarenta',
  45: 'fünfundvierzig quarante-cinq',
  50: 'fünfzig cinquante cincuenta cinquenta',
};

/**
 * Turns both lists round: "zwei" gives "2" and "montag" gives "monday". A word that stood under
 * two keys would keep just one of its meanings.
 */
const ENGLISH = new Map(
  Object.entries({ ...WORDS, ...NUMBERS }).flatMap(([english, words]) =>
    words.split(/\s+/).map((word) => [word, english]),
  ),
);

/**
 * A word's place in this list is its value, so "zero" has to come first and none can be left out.
 */
const ENGLISH_NUMBERS = 'zero one two three four five six seven eight nine ten eleven twelve'.split(' ');
/** Not the one in "no one" and "another one" */
const ONE =
  /(?<=\b(?:at|past|to|around|by|until) )one\b|\bone(?=[ -](?:[ap]\.?m\b|minute|hour|day|week|and a half|fifteen|thirty|forty))/gi;
/** After an hour these are its minutes. */
const MINUTES: Record<string, number> = {
  fifteen: 15,
  twenty: 20,
  'twenty-five': 25,
  thirty: 30,
  forty: 40,
  'forty-five': 45,
  fifty: 50,
};
/**
 * The lookahead keeps "twenty" from matching in "twenty-three". Each word that can match needs its
 * entry in `MINUTES`, or "undefined" would land in the text.
 */
const MINUTE_WORDS = '(fifteen|twenty(?:-five)?|thirty|forty(?:-five)?|fifty)(?![-\\w])';

/** "Wake me at 0700", "alarm to 630", but not "alarm for 100 minutes" */
const ALARM_AT =
  /(?<=\b(?:wake me(?: up)?|alarm)(?: tomorrow)? (?:at|to|for) )([01]?\d|2[0-3])([0-5]\d)\b(?! ?(?:min|sec|hour))/gi;

/**
 * Day names are English by the time this runs: "montag bis freitag" arrives as "monday bis
 * friday", so just the word between them can still be foreign.
 */
const MONDAY_TO_FRIDAY = /\bmon(?:days?)? ?(?:to|till|through|until|bis|à|au|a|-|–) ?fri(?:days?)?\b/gi;
/** In these it isn't the next day. */
const MORNING = /(?<=(?:guten|heute|am|jeden) )morgen|(?<=cada )mañana|(?:por|de) la mañana|(?:da|de) manhã/g;
/**
 * Replaced as a whole, since word by word "einer halben stunde" would become "an half hours".
 */
const HALF_AN_HOUR = /einer? halben? stunde|une demi-heure|media hora|meia hora/g;
const QUARTER_OF_AN_HOUR = /un quart d['’]heure|(?:un cuarto|um quarto) de hora/g;
const FROM_NOW = /\b(?:daqui a|dentro de)\b/g;
/** "Alle 6 Stunden", but not the Italian "alle 15" */
const EVERY_FEW = /\balle (?=\d+ (?:sekunden|minuten|stunden|tage|wochen|monate))/g;

/**
 * Has to run before the word list, where "tarde" alone is the afternoon: "más tarde" would become
 * "más afternoon".
 */
const LATER = /\b(?:plus tard|m[aá]s tarde|mais tarde)\b/g;
const EARLIER = /plus tôt|m[aá]s temprano|mais cedo/g;

/** "um halb 7" is half an hour earlier than "sete e meia". */
const HALF_TO = /\b(?:halb|(?<=\b(?:om|tegen) )half) (\d{1,2})\b/g;
/**
 * Needs the hour in digits but "vor" still in German: "viertel vor sieben" is "viertel vor 7" by
 * then, and becomes "6:45".
 */
const QUARTER_TO = /\bviertel vor (\d{1,2})\b/g;
/**
 * "Às sete e meia" is "às 7:30" after this, and `CLOCK`, which accepts the colon, makes it "at
 * 7:30".
 */
const HALF_PAST = /(\d{1,2})(?: heures?| horas?| uhr| h)? (?:et demie|y media|e meia)(?!\p{L})/gu;
const QUARTER_PAST =
  /\bviertel nach (\d{1,2})\b|(\d{1,2})(?: heures?)? (?:et quart|y cuarto|e um quarto)(?!\p{L})/gu;

/** "um 7", "à 7h30", "a las 7", "às 7", "7 Uhr 30" */
const CLOCK =
  /(?<!\p{L})(?:(?:um|gegen|à|a las?|para las?|às|para as|pelas|as(?= \d{1,2}(?:h|:|\W*$))) (\d{1,2})(?: ?(?:uhr|heures?|horas?|h|:))?|(\d{1,2}) uhr) ?(\d\d)?(?![\p{L}\d])/gu;

/** "Um halb sieben" is "at 6:30", "half past three" is "3:30". */
export function inEnglish(said: string): string {
  // The order counts. Fixed phrases go first, while their words are as they were said. Then number
  // words become digits, which the patterns for times look for. The other words come last, because
  // those patterns need "nach" or "uhr" untranslated. "Um halb sieben" goes through "um halb 7"
  // and "um 6:30" to "at 6:30". In the step with `CLOCK`, `hourBefore` is the hour in front of
  // "uhr", not the function.
  const english = said
    .toLowerCase()
    .replace(FROM_NOW, 'in')
    .replace(LATER, 'later')
    .replace(EARLIER, 'earlier')
    .replace(HALF_AN_HOUR, 'half an hour')
    .replace(QUARTER_OF_AN_HOUR, '15 minutes')
    .replace(/pasado mañana|depois de amanhã/g, IN_TWO_DAYS)
    .replace(/(?<=\blas )once\b/g, '11')
    .replace(/\p{L}[\p{L}-]*/gu, (word) => numberOf(word) ?? word)
    .replace(EVERY_FEW, 'every ')
    .replace(MORNING, 'morning')
    .replace(HALF_TO, (_, hour) => `${hourBefore(hour)}:30`)
    .replace(QUARTER_TO, (_, hour) => `${hourBefore(hour)}:45`)
    .replace(HALF_PAST, '$1:30')
    .replace(QUARTER_PAST, (_, hour, other) => `${hour ?? other}:15`)
    .replace(CLOCK, (_, hour, hourBefore, minute = '00') => `at ${hour ?? hourBefore}:${minute}`)
    .replace(/\p{L}[\p{L}-]*/gu, (word) => ENGLISH.get(word) ?? word);
  // Text that was English from the start is rewritten here too. Some translated words change once
  // more: "mittag" became "noon" and now becomes "12:00".
  return inDigits(english);
}

function numberOf(word: string): string | undefined {
  const number = ENGLISH.get(word);
  // "Montag" gives nothing here and waits for the last step, while "viertelstunde" passes as "15
  // minutes".
  return number && /^\d/.test(number) ? number : undefined;
}

/**
 * Adding 11 goes back an hour on a clock of 12 without falling below zero: 7 gives 18 % 12 = 6.
 * For 1 the remainder is 0, which stands for 12.
 */
const hourBefore = (hour: string) => (Number(hour) + 11) % 12 || 12;

/** "half past three" is "3:30", "an hour and a half" is "90 minutes". */
function inDigits(words: string): string {
  // Minutes after an hour are joined to it before those that stand alone are turned: "seven
  // thirty" is "7 thirty", then "7:30", where the other order would leave "7 30". "2 hours and 15
  // minutes" is 2 * 60 + 15 = 135 minutes; the "an" of "an hour" is no number, so `|| 1` counts it
  // as one.
  return words
    .replace(ONE, '1')
    .replace(/(?<![-\w])(?!one\b)[a-z]{3,6}\b/gi, (word) => {
      // The "five" of "twenty-five" never gets here, as a hyphen stands before it, so the steps
      // for minutes find that word whole.
      const number = ENGLISH_NUMBERS.indexOf(word.toLowerCase());
      return number < 0 ? word : String(number);
    })
    .replace(
      new RegExp(`\\b(\\d{1,2}) ${MINUTE_WORDS}`, 'gi'),
      (_, hour, minute) => `${hour}:${MINUTES[minute.toLowerCase()]}`,
    )
    .replace(new RegExp(`\\b${MINUTE_WORDS}`, 'gi'), (word) => String(MINUTES[word.toLowerCase()]))
    .replace(/\bmins?\b/gi, 'minutes')
    .replace(/(?<=\d) ?o['’]?clock\b/gi, '')
    .replace(MONDAY_TO_FRIDAY, 'every weekday')
    .replace(/\b(?:a )?quarter of an hour\b/gi, '15 minutes')
    .replace(/\b(?:the )?day after tomorrow\b/gi, IN_TWO_DAYS)
    .replace(/\b(?:an hour and a half|(?:1|an?) and a half hours)\b/gi, '90 minutes')
    .replace(
      /\b(\d{1,2}|an) hours?,? (?:and |und |et |y |e )?(\d{1,2}) min(?:ute)?s?\b/gi,
      (_, hours, minutes) => `${(Number(hours) || 1) * 60 + Number(minutes)} minutes`,
    )
    .replace(/\bhalf (?:past )?(\d{1,2})\b/gi, '$1:30')
    .replace(/\bquarter past (\d{1,2})\b/gi, '$1:15')
    .replace(/\bquarter to (\d{1,2})\b/gi, (_, hour) => `${(Number(hour) + 11) % 12 || 12}:45`)
    .replace(/\b(?:at )?around (?=\d)/gi, 'at ')
    .replace(ALARM_AT, '$1:$2')
    .replace(/\b(?:noon|midday)\b/gi, '12:00')
    .replace(/\bmidnight\b/gi, '00:00');
}

/** "Sorry, 10 ml" names no hour. */
export const withoutAmounts = (text: string): string =>
  text.replace(/\b\d+(?:[.,]\d+)? ?(?:(?:[mcd]?l|[mkµ]?g|mcg|[mck]m)\b|[%°])/gi, '');
