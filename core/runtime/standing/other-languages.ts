// Times as people say them in German, French and Spanish, in English words.

const WORDS: Record<string, string> = {
  in: 'dans en',
  an: 'einer une una',
  minutes: 'minuten minute minutos minuto',
  hours: 'stunden stunde heures heure horas hora',
  days: 'tagen jours días',
  tomorrow: 'morgen demain mañana',
  morning: 'früh matin madrugada',
  afternoon: 'nachmittag nachmittags après-midi',
  evening: 'abend abends soir tarde noche',
  wake: 'weck wecke réveille réveille-moi despiértame despierta',
  every: 'jeden jede täglich chaque tous cada todos',
  monday: 'montag lundi lunes',
  tuesday: 'dienstag mardi martes',
  wednesday: 'mittwoch mercredi miércoles',
  thursday: 'donnerstag jeudi jueves',
  friday: 'freitag vendredi viernes',
  saturday: 'samstag samedi sábado',
  sunday: 'sonntag dimanche domingo',
  // These turn what follows into another time.
  after: 'übermorgen après-demain pasado nach après después',
  before: 'vor avant antes halb viertel',
};

const ENGLISH = new Map(
  Object.entries(WORDS).flatMap(([english, words]) => words.split(' ').map((word) => [word, english])),
);

/** "um 7", "à 7h30", "a las 7", "7 Uhr 30" */
const CLOCK =
  /(?<!\p{L})(?:(?:um|à|a las?) (\d{1,2})(?: ?(?:uhr|heures?|horas?|h|:))?|(\d{1,2}) uhr) ?(\d\d)?(?![\p{L}\d])/gu;
/** In these it isn't the next day. */
const MORNING = /(?:guten|heute|am|jeden) morgen|(?:por|de) la mañana/g;

export function inEnglish(said: string): string {
  return said
    .toLowerCase()
    .replace(MORNING, 'morning')
    .replace(CLOCK, (_, hour, hourBefore, minute = '00') => `at ${hour ?? hourBefore}:${minute}`)
    .replace(/\p{L}[\p{L}-]*/gu, (word) => ENGLISH.get(word) ?? word);
}
