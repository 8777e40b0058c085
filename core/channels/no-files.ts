// Messages take no files. One that says "please find it attached" would be a lie, and its owner would learn that too late.

export const NO_FILES =
  "You can't send files, and this speaks of one. Nothing was sent. Tell them so, and offer to write without it, or put the file into the chat for them to send.";

const THINGS =
  'cv|resume|résumé|contract|lease|photos?|pictures?|pdf|invoice|receipt|scan|documents?|files?|copy|form|report|slides|spreadsheet';

/** "The lease is attached", "Here are the photos", but not "I've read the attached lease" and "Here is my report: …" */
const IS_ATTACHED = new RegExp(
  [
    "(?:find|see|is|are|it|i(?:'ve| have|'m| am)?)(?: [^\\s.!?]+){0,6}? (?:attach(?:ed|ing)|enclos(?:ed|ing))(?! (?!to this|here|for|with|as)\\p{L})",
    "^(?:attached|enclosed)(?!\\p{L})|i(?:'ve| have)? attach(?:ed)? (?:the|my|it|a|them|you)(?!\\p{L})",
    `here(?:'s| is| are) (?:the|my|our|your|a) (?:\\p{L}+ ){0,2}(?:${THINGS})(?!\\p{L})(?![^\\n]*:)`,
    'anbei|im anhang (?:findest|finden|ist|sind)|(?:ist|sind|findest|finden)(?: \\S+){0,6} (?:im anhang|angehängt|beigefügt)',
    'ci-joint\\p{L}*|en pièce jointe|te adjunto|le adjunto|adjunto (?:el|la|los|las|mi)|(?:segue|envio) (?:\\S+ ){0,4}(?:em )?anexo|in allegato (?:trovi|trova)|ti allego|le allego|in de bijlage|bijgevoegd',
  ]
    .map((form) => `(?<!\\p{L})(?:${form})`)
    .join('|'),
  'imu',
);

/** Whether a message says that a file comes with it. A question may be about theirs. */
export const promisesFile = (text: string): boolean =>
  text
    .replaceAll('’', "'")
    .split(/(?<=[.!?])\s+|\n/)
    .some((sentence) => !sentence.endsWith('?') && IS_ATTACHED.test(sentence));
