// How a message is ordered in the languages that Kelvo's owners write most. In others the owner is asked.

interface Language {
  /** What may stand before a person or a thing: "my mum", "the list". */
  the: string;
  /** What stands before things alone, or in place of a name. */
  a: string;
  /** How an order begins, the surest way first. WHOM is a person, and WHAT a thing with all that belongs to it. */
  orders: string[];
}

const MAIL = '(?:e-?mail|mail|message|whatsapp|text|note|reply|answer|line)';
const ANSWER = '(?:answer|reply to|respond to)';
/** "Message Eve sent me" and "Tell Eve, said the wolf" order nothing. */
const NO_ORDER = '(?!,? (?:sen[dt]s?|wrote|writes|gave|got|left|says|said|is|was) )';

export const LANGUAGES: Language[] = [
  {
    the: 'the|my|our|your',
    a: 'an?|his|her|their|this|that|these|those|some|all|two|three|it|him|them|me|us|back|about',
    orders: [
      `${ANSWER} (?<whom>\\S+)'s (?:\\S+ )?(?:${MAIL}|letter|invitation|question)`,
      `${ANSWER} (?:THE|A) (?:\\S+ ){1,3}?from WHOM`,
      `${ANSWER} (?<whom>(?:the|this|that) [^\\s,.]+(?: (?!(?:and|that|with|saying) )[^\\s,.]+){1,2})(?=$|[,.]| (?:and|that|with|saying) )`,
      '(?:write|reply|respond|get back)(?: back| _)? to WHOM',
      'say (?:hi|hello|thanks|thank you|yes|no|sorry|bye|happy \\S+) to WHOM',
      `(?:write|send|drop|draft|prepare) (?:an?|another|the) (?:\\S+ )?${MAIL} to WHOM`,
      '(?:send|write|forward|drop|shoot) WHOM (?:THE|A) ',
      '(?:send|forward|pass on) (?!me |us )WHATto WHOM',
      '(?:e-?mail|mail|text) (?:the|an?|it|this|that) (?:WHAT)?to WHOM',
      'let WHOM know',
      `(?:e-?mail|mail|text|message|whatsApp|whatsapp) WHOM${NO_ORDER}`,
      `(?:tell|ask|answer|ping|remind|notify|inform|invite|thank|congratulate|wish) WHOM${NO_ORDER}`,
      '(?:send|write|tell|ask|text|answer|thank)(?: to)? (?<whom>him|her|them)',
      '(?<whom>reply|answer|respond)(?= (?:that|with|yes|no)|$)',
      `write (?:an?|another) (?:\\S+ )?${MAIL}`,
      '(?:send|forward|e-?mail|mail|text)(?= (?!me |us )(?:THE|A) |$)',
    ],
  },
  {
    the: 'der|die|das|den|dem|meine?[mnr]?|unsere?[mnr]?',
    a: 'eine?[mnr]?|mir|mich|uns|ihm|ihr|ihnen',
    orders: [
      '(?:schreibe?|schicke?|sende?|leite) (?:THE|A) WHATan WHOM',
      '(?:schicke?|sende?) WHOM (?:THE|A) ',
      '(?:schreibe?|antworte|sage?|frage?|erinnere|informiere) (?:bitte )?(?:an )?WHOM',
      // "Kannst du …", which is taken off as a courtesy.
      'WHOM (?:bitte )?(?:fragen|sagen|schreiben|antworten|Bescheid (?:sagen|geben))',
    ],
  },
  {
    the: 'le|la|les|mon|ma|mes|notre',
    a: 'une?|des|moi|nous|lui|leur',
    orders: [
      '(?:écri[st]|écrire|dis|dire|répond[s]|répondre|demander?|rappelle)(?: un (?:mail|message))? (?:à|au) WHOM',
      '(?:envoie|envoyer|transmets) WHAT(?:à|au) WHOM',
    ],
  },
  {
    the: 'el|la|los|las|mi|mis|nuestr[oa]',
    a: 'una?|unos',
    orders: [
      '(?:escrib(?:e|ir)|di|decir|responde|contesta|pregunta|avisa)(?:le|r|rle)? al? WHOM',
      '(?:escríbe|dí|di|respónde|contésta|pregúnta|avísa)le al? WHOM',
      '(?:manda|mándale|mandar(?:le)?|envía|envíale|enviar(?:le)?|reenvía) WHATal? WHOM',
    ],
  },
  {
    the: 'il|lo|la|i|gli|le|mio|mia|nostr[oa]',
    a: 'una?',
    orders: [
      "(?:scriv(?:i|ere)|di'|dì|dire|rispond(?:i|ere)|chied(?:i|ere)|ricorda) (?:ad?|al|alla) WHOM",
      '(?:manda|invia|inoltra) WHAT(?:ad?|al|alla) WHOM',
    ],
  },
  {
    the: 'o|a|os|as|meu|minha|nosso|nossa',
    a: 'uma?',
    orders: [
      '(?:escrev(?:e|a|er)|diz|diga|dizer|respond(?:e|a|er)|pergunt(?:a|e|ar)) (?:a|à|ao|para|pra) WHOM',
      'avis(?:a|e|ar) (?:a|à|ao|o) WHOM',
      '(?:mand(?:a|e|ar)|envi(?:a|e|ar)|encaminha) WHAT(?:a|à|ao|para|pra) WHOM',
    ],
  },
  {
    the: 'de|het|mijn|onze?',
    a: 'een|mij|me|ons|hem|haar|hun',
    orders: [
      '(?:stuur|schrijf) (?:THE|A) WHAT(?:aan|naar) WHOM',
      'stuur WHOM (?:THE|A) ',
      '(?:schrijf|vertel|vraag|antwoord|zeg) (?:aan |tegen )?WHOM',
    ],
  },
];

/** An order that begins so may end in a question mark. */
export const MAY_ASK = [
  '(?:can|could|would|will) you|ask|(?:kannst|könntest|würdest) du|frage?|peux-tu|tu peux|pourrais-tu|demande',
  'puedes|podrías|pregúntale|pregunta|puoi|potresti|chiedi|podes|pode|poderia|pergunt[ae]|(?:kun|kan|wil) je|vraag',
].join('|');

/** Waiting for the vorl's own work is no condition. */
const WHEN_DONE = [
  "(?:when|once|as soon as|after) (?:you(?:'re| are|'ve| have)|it(?:'s| is)) (?:done|finished|ready)",
  'wenn du fertig bist|quand tu as (?:fini|terminé)|cuando (?:termines|acabes)|quando hai finito|als je klaar bent',
].join('|');

/** What may stand before an order: greetings, thanks, and what makes it polite. */
export const COURTESIES = [
  WHEN_DONE,
  'hi|hey|hello|(?:good )?(?:morning|afternoon|evening)|thanks|thank you|a lot|so much|for (?:that|your help)|sorry',
  'great|perfect|good|nice|ok(?:ay)?|yes|sure|oh|and|so|now|then|also|just|quickly|please|pls|(?:can|could|would|will) you',
  "i(?:'d| would) like you to|i (?:want|need) you to",
  'hallo|guten (?:morgen|tag|abend)|danke|ja|und|jetzt|dann|bitte|(?:kannst|könntest|würdest) du',
  "bonjour|salut|merci|oui|et|maintenant|s'il te plaît|peux-tu|tu peux|pourrais-tu",
  'hola|buen[oa]s (?:días|tardes|noches)|gracias|sí|y|ahora|por favor|puedes|podrías',
  'ciao|buongiorno|grazie|sì|ora|per (?:favore|piacere)|puoi|potresti',
  'olá|oi|bom dia|boa (?:tarde|noite)|obrigad[oa]|sim|agora|podes|pode|poderia',
  'hoi|goedemorgen|bedankt|dank je|en|nu|dan|alsjeblieft|(?:kun|kan|wil) je',
].join('|');

/** A sentence that begins so tells how things are: it asks for nothing, and is no part of a list. */
export const SUBJECTS = [
  "(?:i|we|he|she|it|they|there)(?:'\\w+)?|the|my|our|his|her|their|\\p{L}+(?:'s| is| was| has| just)",
  "ich|wir|er|sie|es|mein\\p{L}*|je|j'\\p{L}+|nous|il|elle|mon|ma|yo|estoy|mi|sono|io|mio|mia|estou|eu|meu|minha|ik|we|mijn",
].join('|');

/** What makes an order wait, unless it only belongs to what is told: "I'll call when I'm home". */
export const CONDITIONS =
  'if|unless|in case|when|whenever|once|as soon as|wenn|falls|sobald|quand|dès que|cuando|quando|appena|assim que|zodra|indien';
export const NO_CONDITIONS = [
  WHEN_DONE,
  "(?:know|see|check|sure) (?:if|when)|(?:i|we)'ll .* (?:when|once|if|as soon as) (?:i|we)",
].join('|');

/**
 * Calls an order off in the other languages, or holds it back. One list: "responde a Eva" is an order in two of them, and
 * may be called off in either.
 */
export const NO_ELSEWHERE = [
  'nicht|nichts|keine?[mnrs]?|nie|niemals|ohne|erst|zuerst|vorher|noch|zeige?|entwurf',
  "n'\\S+|ne|pas|jamais|rien|sans|avant|d'abord|montre\\S*|brouillon",
  'no|nunca|jamás|nada|sin|antes|primero|muéstra\\S*|enséña\\S*|borrador',
  'non|mai|niente|senza|prima|mostra\\S*|bozza|não|sem|primeiro|rascunho',
  'niet|niets|geen|nooit|zonder|eerst|concept',
].join('|');
