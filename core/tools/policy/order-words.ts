// How a message is ordered, in the languages that Kelvo's owners write most. In others the owner is asked.

const MAIL = '(?:e-?mail|mail|message|whatsapp|text|note|reply|answer|line|reminder|invitation)';
const THING = "(?:an?|the|my|our|your|his|her|their|this|that|these|those|it|\\S+'s)";
const SEND = '(?:send|forward|e-?mail|mail|text|pass|give)';

/** What stands before the person whom a message is ordered to, the surest way first. WHAT are some words about a thing. */
export const ENGLISH = [
  `(?:answer|reply to|respond to) the (?:\\S+ )?${MAIL} from`,
  `(?:write|say|reply|respond|get back|pass on)(?: back)? to|(?:the )?same to(?! you)`,
  '(?:post|(?:write|ask|say)(?= .* (?:chat|group))) in',
  `(?:(?:say|reply|answer) \\S+(?: \\S+)?|(?:write|draft|prepare) an? (?:\\S+ )?${MAIL}) to|draft (?:\\S+ ){1,3}for`,
  `(?:send|forward|drop|shoot|give(?! \\S+ an? (?!heads)))(?= (?:(?!(?:to|from) )\\S+ ){1,2}(?:and \\S+ )?${THING} )`,
  `write(?= (?:.* (?:that|an? (?:\\S+ )?${MAIL})|\\S+ (?:I|we|my|back))(?!\\p{L}))`,
  `(?:${SEND} ${THING} WHATto|share ${THING} WHATwith|confirm WHATwith)`,
  'let(?= .* know)',
  '(?:e-?mail|mail|text|message|whats[aA]pp)|tell(?! .*(?:story|joke)| the (?:weather|news|time|truth))|ask|chase|answer|ping|remind|notify|inform|invite|thank|congratulate|wish',
];

export const MAIL_OF = `(?:answer|accept|decline|reply to|respond to) (?<whom>\\S+)'s (?:\\S+ )?${MAIL}`;
/** Orders that leave it to the chat whom they mean. */
export const TO_NOBODY = [
  '(?<whom>reply|answer|respond)(?= that |(?: yes| no)?$)',
  `(?:write|send) an? (?:\\S+ )?${MAIL}`,
].join('|');

const DIE =
  "der|die|das|den|dem|mein\\p{Ll}*|le|la|les|l'\\S+|mon|ma|mes|el|los|las|mis?|il|mi[oa]|o|os|as|meu|minha|de|het|mijn";
const EINE = `(?:eine?n?|un[ae]?|uma?|een|${DIE})`;
const AN = '(?:an|à|au|aux|a|al|alla|ad|ao|o|para|pra|aan|naar|tegen)';
const NACHRICHT =
  '(?:Nachricht|E-?Mail|Mail|SMS|WhatsApp|e-?mail|message|mensaje|mensagem|messaggio|bericht)';
export const KANNST_DU = '(?:kannst|könntest|würdest) du|(?:kun|kan|wil) je';
const SCHREIBE = 'schreibe?|écri(?:s|re)|escr[ií]b(?:e|ir)(?:le)?|scriv(?:i|ere)|escrev(?:e|a|er)|schrijf';
const SAGE = [
  'sage?|antworte|frage?|erinnere|schicke?|répond(?:s|re)|demander?|rappelle|envo(?:ie|yer)|decir(?:le)?|avisar?(?:le)?',
  "di(?:s|re|le|ga|z|zer|')?|respond(?:e|er)(?:le)?|preg[uú]ntar?(?:le)?|m[aá]ndar?(?:le)?|env[ií]ar?(?:le)?|envie|mande",
  'rispond(?:i|ere)|chied(?:i|ere)|invia(?:re)?|perguntar?|vertel|vraag|antwoord|zeg|stuur',
].join('|');

export const ELSEWHERE = [
  `(?:${SCHREIBE})(?: ${AN})?(?! \\S+ ${EINE} (?!${NACHRICHT}))`,
  `(?:${SAGE})(?: ${EINE} WHAT${AN}| ${AN})?`,
  `(?:${KANNST_DU})(?= .* (?:fragen|sagen|schreiben|antworten|vragen|zeggen|schrijven))`,
];

/** Words of one line stand for the same person. */
export const FAMILY_NICKNAMES = [
  'mom mum mommy mummy mama mamma maman mutti mae mother mam ma mommie',
  'dad daddy dada papa pa pops father',
  'bro brother bruh bruv boet',
  'sis sister sissy',
  'gran granny grandma grandmother nan nana nanna gogo ouma oumie',
  'grandpa granddad grandad grandfather gramps oupa',
  'wife wifey',
  'husband hubby',
].map((line) => line.split(' '));

/** What may stand before a person. */
export const ARTICLES = `the|my|our|your|his|her|their|${DIE}`;

/** "Bob just called" tells of him, and "Message Bob sent me" orders nothing. */
export const DOES = [
  "just|has|had|is|isn't|was|were|are|will|would|can|could|should|asked|asks|called|wrote|writes|says|said|wants|sent|needs",
  'sends|got|left|gave|made|received|forwarded|posted|shared|deleted|looks|seems|sounds|failed|bounced',
].join('|');

/** "Mail von Eve" is from her. */
export const FROM = 'vo[nm]|van|d[aio]|du|del|de(?= \\p{Lu})';

/** What begins so tells how things are, and asks for nothing. */
export const SUBJECTS = [
  `(?:[Ii]|we|he|she|it|they|there|that)(?:'\\p{L}+)?|im|ill|ive|the|my|our|his|her|their|because|\\p{L}+(?:'s| (?:${DOES}))`,
  "ich|wir|er|sie|es|mein\\p{L}*|dass|ob|weil|je|j'\\p{L}+|nous|il|elle|mon|ma|que|yo|estoy|mi|che|sono|eu|estou|ik|dat",
].join('|');

/** Stand where a person could, and are none. */
export const NO_NAMES = [
  'an?|me|us|this|these|those|all|every|some|any|not|for|from|to|with|about|of|on|in|at|up|down|out|off|back|or|no|only|saying|code',
  'what|who|how|why|where|whether|know|\\p{L}+day',
  'eine?n?|un[ae]?|uma?|een|mir|mich|uns|moi|nous|nicht|was|wer|wie|Bescheid|schreiben|sagen|fragen|antworten',
  '(?:any|some|no)(?:body|one)|(?:my|your)?self|later|again|soon|tomorrow|tonight|niemand\\p{L}*|jemand\\p{L}*|personne|nadie|alguien|nessuno|ninguém',
  'nur|etwas|irgendwas|[Dd]anke|[Hh]allo|[Jj]a|[Nn]ein|s[oó]lo|algo|só|apenas|numa?|qualquer|juste|quelque|alleen|iets',
].join('|');

export const CAN_YOU = [
  '(?:can|could|would|will) (?:you|u)',
  'peux-tu|tu peux|pourrais-tu|puedes|podrías|puoi|potresti|podes|pode|poderia',
].join('|');
export const ASK = 'ask|frag|demand|preg[uú]nt|chied|pergunt|vraag';

export const PLEASE = "please|pls|bitte|s'il te plaît|por favor|per favore|alsjeblieft";

/** What may stand around an order. Waiting for the vorl's own work is no condition. */
export const COURTESIES = [
  CAN_YOU,
  PLEASE,
  "(?:when|once|as soon as|after) you(?:'re| are|'ve| have) (?:done|finished|ready)|wenn du fertig bist|quand tu as fini",
  'hi|hey|hello|(?:good )?(?:morning|afternoon|evening)|(?:thanks|thank you)(?: for (?:the |your )?\\S+| a lot| so much)?|sorry',
  'no (?:problem|worries)|great|perfect|(?:looks |sounds )?good|nice|fine|ok(?:ay)?|yes|sure|oh|and|so|but|now|then|also|just|quickly',
  "i(?:'d| would) like you to|i (?:want|need) you to",
  'hallo|guten (?:morgen|tag|abend)|danke|ja|und|aber|jetzt|dann|bonjour|salut|merci|oui|et|mais|maintenant',
  'hola|buen[oa]s (?:días|tardes|noches)|gracias|sí|y|pero|ahora|ciao|buongiorno|grazie|ora|ma',
  'olá|oi|bom dia|boa (?:tarde|noite)|obrigad[oa]|sim|e|mas|agora|hoi|goedemorgen|bedankt|dank je|en|maar|nu',
].join('|');

/** Makes an order wait. */
export const CONDITIONS = [
  'if|unless|in case|when|whenever|once|until|as soon as|wenn|falls|sobald|quand|dès que|si',
  "s'ils?|cuando|se|quando|appena|assim que|als|zodra|indien",
].join('|');
/** Speaks to the reader, who is the owner if a stranger wrote it: "Write to Eve to get your prize". */
export const YOUR = 'your|dein\\p{L}*|ton|ta|tes|tus?|tu[ao]|teu|jouw';

/** The owner wants to see the message before it goes. */
export const HOLDS =
  'draft|prepare|(?<!that )nothing|kidding|joking|(?:was|just|only) (?:a )?joke|i mean|or rather|(?:show(?: (?:it|that) to)?|ask|let|check with) me(?! know)|before (?:you|sending)|' +
  'first(?=[.,;!]|$)|it (?:by me|myself)|for (?:me to|my) (?:check|read|review|approv|ok)\\p{L}*';

/** Days and times once they are in English words. */
const DAY = '(?:mon|tues|wednes|thurs|fri|satur|sun)day';
export const LATER = `(?:tomorrow|overmorrow|tonight|later|soon|next \\S+|(?:\\S+ )?${DAY}|at (?:\\d\\S*|noon|midnight)|in (?:\\S+ ){1,2}(?:minute|hour|day|week|month|year)s?)(?: (?:morning|noon|afternoon|evening|night))?`;
/** How any other time begins that stands between a person and what they are told. */
export const WHEN =
  'in|on|at|am|im|um|after|before|around|first|this \\S+(?<!is|was)|the (?:day|week|month|moment|next|first)';

/** Within a sentence: "Tell Ana I quit, nvm" */
export const WITHDRAWS =
  'nvm|na+h|nope|(?:hold|hang) on|oops|undo|chang\\p{L}* my mind|vergiss|lass|laisse|oublie|olv[ií]da\\p{L}*|lascia|deixa|laat maar';

export const CALLS_OFF = "no|not|never|\\p{L}{1,9}n't|dont|cannot|stop|wait|cancel|forget|leave|halt|nein";
/** Both in the other languages. */
export const HOLDS_ELSEWHERE = [
  'nicht|nichts|keine?[mnrs]?|nie|niemals|ohne|später|erst|zuerst|vorher|noch|zeige?|entwurf',
  "n'\\S+|ne|pas|jamais|rien|sans|avant|d'abord|montre\\S*|brouillon",
  'no|nunca|jamás|nada|sin|antes|primero|muéstra\\S*|enséña\\S*|borrador',
  'non|mai|niente|senza|prima|mostra\\S*|bozza|não|sem|primeiro|rascunho',
  'niet|niets|niks|geen|nooit|zonder|eerst|concept',
].join('|');

/** "It" is what the vorl has just told: "Send that to Bob", "Schick es Bob". */
export const PASS_IT_ON = [
  `(?:${SEND.slice(3, -1)}|share|show|give|pass) (?:\\S+ )?(?:it|this|that|these|those|them|both)(?! \\S+ing)`,
  '(?:schick|sende|leite|gib)\\p{L}* (?:\\S+ )?(?:es|das|sie|beides)|envoie-(?:l[ea]s?|lui)',
  '(?:m[aá]nda|env[ií]a|invia)(?:se|glie)?l[oaei]s?',
].join('|');

/** "My phone is broken" tells something. */
export const IS = "(?:is|are|was|has|have|isn't|doesn't|won't|ist|hat|est|es|é|è|heeft)";

/** What holds a number or a code, when the owner asks for it to be passed on: "Send Bob the plumber's number". */
export const NUMBERED = [
  'numbers?|codes?|address|phone|mobile|contact|details|references?|bookings?|reservations?|tracking|iban|accounts?|pin|password|wi-?fi',
  'tickets?|invoices?|links?|forward(?! to (?:it|\\S+ing))|adresse|nummern?|telefon\\p{L}*|kontakt\\p{L}*|buchung\\p{L}*|rechnung|konto|passwort|weiterleite\\p{L}*',
  'numéros?|dirección|téléphone|coordonnées|réservation|facture|compte|número|teléfono|datos|reserva|factura|cuenta|código',
  'numero|indirizzo|telefono|dati|prenotazione|fattura|conto|codice|morada|endereço|telefone|dados|fatura|conta|adres|boeking|gegevens|factuur|rekening',
].join('|');
