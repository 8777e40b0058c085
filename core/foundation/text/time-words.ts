// Times as people say them in German, French, Spanish and Portuguese, and a few of Italy and the Netherlands, in English
// words and digits.

/** One word, since "after tomorrow" could be any day. */
export const IN_TWO_DAYS = 'overmorrow';

const WORDS: Record<string, string> = {
  [IN_TWO_DAYS]: 'übermorgen après-demain',
  in: 'dans en em',
  an: 'einer une una uma',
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
  wake: 'weck wecke wecken réveille réveille-moi réveiller despiértame despierta despertar despertarme acorda acorde acorda-me acorde-me acordar acordar-me',
  every: 'jeden jede chaque tous toutes cada todos todas ogni tutti tutte elke iedere',
  daily: 'täglich dagelijks',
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

const ENGLISH = new Map(
  Object.entries({ ...WORDS, ...NUMBERS }).flatMap(([english, words]) =>
    words.split(/\s+/).map((word) => [word, english]),
  ),
);

/** In these it isn't the next day. */
const MORNING = /(?<=(?:guten|heute|am|jeden) )morgen|(?:por|de) la mañana|(?:da|de) manhã/g;
const HALF_AN_HOUR = /einer halben stunde|une demi-heure|media hora|meia hora/g;
const QUARTER_OF_AN_HOUR = /un quart d['’]heure|(?:un cuarto|um quarto) de hora/g;
const FROM_NOW = /\b(?:daqui a|dentro de)\b/g;

/** "um halb 7" is half an hour earlier than "sete e meia". */
const HALF_TO = /\b(?:halb|(?<=\b(?:om|tegen) )half) (\d{1,2})\b/g;
const QUARTER_TO = /\bviertel vor (\d{1,2})\b/g;
const HALF_PAST = /(\d{1,2})(?: heures?| uhr| h)? (?:et demie|y media|e meia)(?!\p{L})/gu;
const QUARTER_PAST =
  /\bviertel nach (\d{1,2})\b|(\d{1,2})(?: heures?)? (?:et quart|y cuarto|e um quarto)(?!\p{L})/gu;

/** "um 7", "à 7h30", "a las 7", "às 7", "7 Uhr 30" */
const CLOCK =
  /(?<!\p{L})(?:(?:um|gegen|à|a las?|para las?|às|para as|pelas|as(?= \d{1,2}(?:h|:|\W*$))) (\d{1,2})(?: ?(?:uhr|heures?|horas?|h|:))?|(\d{1,2}) uhr) ?(\d\d)?(?![\p{L}\d])/gu;

export function inEnglish(said: string): string {
  return said
    .toLowerCase()
    .replace(FROM_NOW, 'in')
    .replace(HALF_AN_HOUR, 'half an hour')
    .replace(QUARTER_OF_AN_HOUR, '15 minutes')
    .replace(/pasado mañana|depois de amanhã/g, IN_TWO_DAYS)
    .replace(/(?<=\blas )once\b/g, '11')
    .replace(/\p{L}[\p{L}-]*/gu, (word) => numberOf(word) ?? word)
    .replace(MORNING, 'morning')
    .replace(HALF_TO, (_, hour) => `${hourBefore(hour)}:30`)
    .replace(QUARTER_TO, (_, hour) => `${hourBefore(hour)}:45`)
    .replace(HALF_PAST, '$1:30')
    .replace(QUARTER_PAST, (_, hour, other) => `${hour ?? other}:15`)
    .replace(CLOCK, (_, hour, hourBefore, minute = '00') => `at ${hour ?? hourBefore}:${minute}`)
    .replace(/\p{L}[\p{L}-]*/gu, (word) => ENGLISH.get(word) ?? word);
}

function numberOf(word: string): string | undefined {
  const number = ENGLISH.get(word);
  return number && /^\d/.test(number) ? number : undefined;
}

const hourBefore = (hour: string) => (Number(hour) + 11) % 12 || 12;
