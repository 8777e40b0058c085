// How a message is ordered in the languages that Kelvo's owners write most. In others the owner is asked.

interface Language {
  /** What may stand before a person or a thing: "my mum", "the list". */
  the: string;
  /** What stands before things alone, or in place of a name. */
  a: string;
  to: string;
  /** How a sending is ordered, the surest way first. WHOM is a person, and WHAT a thing with all that belongs to it. */
  orders: string[];
}

const MAIL = '(?:e-?mail|mail|message|whatsapp|text|note|reply|answer|line)';
const ANSWER = '(?:answer|reply to|respond to)';

export const LANGUAGES: Language[] = [
  {
    the: 'the|my|our|your',
    a: "an?|his|her|their|this|that|these|those|some|all|two|three|it|him|them|me|us|back|about|\\S+'s",
    to: 'to',
    orders: [
      `${ANSWER} (?<whom>\\S+)'s (?:\\S+ )?(?:${MAIL}|letter|invitation|question)`,
      `${ANSWER} (?:THE|A) (?:\\S+ ){1,3}?from WHOM`,
      `${ANSWER} (?<whom>(?:the|this|that) [^\\s,.]+(?: (?!(?:and|that|with|saying) )[^\\s,.]+){1,2})(?=$|[,.]| (?:and|that|with|saying) )`,
      '(?:write|reply|respond|get back)(?: back| _)? to WHOM',
      'say (?:hi|hello|thanks|thank you|yes|no|sorry|bye|happy \\S+) to WHOM',
      `(?:write|send|drop|draft|prepare) (?:an?|another|the) (?:\\S+ )?${MAIL} to WHOM`,
      '(?:send|forward|pass on) (?:WHAT|\\S+ )to WHOM(?! to )',
      '(?:e-?mail|mail|text) (?:WHAT|it )to WHOM(?! to )',
      '(?:send|write|forward|drop|shoot) WHOM (?:THE|A) ',
      'let WHOM know',
      // "The mail Eve sent" orders nothing.
      '(?:e-?mail|mail|text|message|whatsapp|answer) WHOM(?! (?:sen[dt]s?|wrote|writes|gave|got|left|has|had|is|was|said) )',
      '(?:tell|ask|ping|remind|notify|inform|invite|thank|congratulate|wish) WHOM',
      '(?:send|write|tell|ask|text|answer|thank)(?: to)? (?<whom>him|her|them)(?! \\S+ to )',
      '(?<whom>reply|answer|respond)(?= (?:that|with|yes|no)|[.,]?$)',
      `write (?:an?|another) (?:\\S+ )?${MAIL}(?= |$)`,
      '(?:send|forward|e-?mail|mail|text)(?= (?!(?:me|us) )(?:THE|A)(?: |$)|$)',
    ],
  },
  {
    the: 'der|die|das|den|dem|meine?[mnr]?|unsere?[mnr]?',
    a: 'eine?[mnr]?|mir|uns|ihm|ihr|ihnen',
    to: 'an',
    orders: [
      '(?:schreibe?|schicke?|sende?|leite) WHAT an WHOM(?! an )',
      '(?:schicke?|sende?) WHOM (?:THE|A) ',
      '(?:schreibe?|antworte|sage?|frage?|erinnere|informiere) (?:an )?WHOM',
    ],
  },
  {
    the: 'le|la|les|mon|ma|mes|notre',
    a: 'une?|des|moi|nous|lui|leur',
    to: 'à|au',
    orders: [
      '(?:écris|dis|réponds|demande|rappelle)(?: un (?:mail|message))? (?:à|au) WHOM',
      '(?:envoie|transmets) WHAT(?:à|au) WHOM(?! à )',
    ],
  },
  {
    the: 'el|la|los|las|mi|mis|nuestr[oa]',
    a: 'una?|unos',
    to: 'al?',
    orders: [
      '(?:escribe|escríbele|dile|responde|respóndele|contesta|contéstale|pregúntale|avisa|avísale) al? WHOM',
      '(?:manda|mándale|envía|envíale|reenvía) WHAT al? WHOM(?! al? )',
    ],
  },
  {
    the: 'il|lo|la|i|gli|le|mio|mia|nostr[oa]',
    a: 'una?',
    to: 'ad?|al|alla',
    orders: [
      "(?:scrivi|di'|dì|rispondi|chiedi|ricorda) (?:ad?|al|alla) WHOM",
      '(?:manda|invia|inoltra) WHAT (?:ad?|al|alla) WHOM(?! ad? )',
    ],
  },
  {
    the: 'o|a|os|as|meu|minha|nosso|nossa',
    a: 'uma?',
    to: 'a|à|ao|para|pra',
    orders: [
      '(?:escreve|escreva|diz|diga|responde|responda|pergunta|pergunte|avisa|avise) (?:a|à|ao|para|pra) WHOM',
      '(?:manda|mande|envia|envie|encaminha) WHAT (?:a|à|ao|para|pra) WHOM(?! (?:a|à|para) )',
    ],
  },
  {
    the: 'de|het|mijn|onze?',
    a: 'een|mij|me|ons|hem|haar|hun',
    to: 'aan|naar',
    orders: [
      '(?:stuur|schrijf) WHAT (?:aan|naar) WHOM(?! (?:aan|naar) )',
      'stuur WHOM (?:THE|A) ',
      '(?:schrijf|vertel|vraag|antwoord|zeg) (?:aan |tegen )?WHOM',
    ],
  },
];

/** With one of these, nothing in English is taken for an order. */
export const NO_IN_ENGLISH = "do?n'?t|not|never|\\p{L}+n't|cannot";

/**
 * The same for all other languages, and for "show me first". One list: "responde a Eva" is an order in two of them, and
 * may be called off in either.
 */
export const NO_ELSEWHERE = [
  'nicht|nichts|keine?[mnrs]?|nie|niemals|ohne|erst|zuerst|vorher|noch|zeige?|entwurf',
  "n'\\S+|ne|pas|jamais|rien|sans|avant|d'abord|montre\\S*|brouillon",
  'no|nunca|jamás|nada|sin|antes|primero|muéstra\\S*|enséña\\S*|borrador',
  'non|mai|niente|senza|prima|mostra\\S*|bozza|não|sem|primeiro|rascunho',
  'niet|niets|geen|nooit|zonder|eerst|concept',
].join('|');
