// How a message is ordered, in the languages that Kelvo's owners write most. In others the owner is asked.

/** What a clause begins with that orders something else than a message, or only tells and wonders. */
export const NO_ORDERS = [
  'read|show|find|check(?! with)|listen|look|compare|search|google|sum\\p{L}*|translate|correct|add|put|set|save|move|book|buy|order|play|plan|schedule|call(?! off)|ring|phone|meet|visit|pick|get(?! (?:back|in touch))',
  "go|do|be|have|love|like|dear|maybe|perhaps|should|would|could|might|must|part|only|not?|never|\\p{L}+n't|dont|leave|told|spoke|went|met|saw|\\p{L}*[^e]ed|\\p{L}*[aeiouy]\\p{L}*ing|\\p{L}{2,}o",
  '(?:les|lies|stell|änder|zeig|such|find|prüf|schau|lösch|mach|fass|kauf|buch|korrigier|übersetz)\\p{L}*|vielleicht|cherche|appelle|busca|llama|procura|cerca|chiama',
].join('|');

export const KANNST_DU = '(?:kannst|könntest|würdest) du|(?:kun|kan|wil) je';

/** What plainly orders a message, whoever reads it. */
export const SENDS =
  'tell|ask|write|draft|text|message|msg|e-?mail|mail|whats ?app|send|forward|fwd|reply|answer|respond|say|give|share|pass|drop|shoot|let|remind|invite|thank|congratulate|wish|inform|notify|accept|decline|confirm';
export const SENDS_ELSEWHERE = [
  '(?:sag|schreib|wünsch|schick|frag|antwort|erinner|dank|leit)(?:e?|en Sie)|gib|vertel|vraag|zeg|stuur|schrijf|antwoord',
  "dis|dire|écri\\p{L}+|envo\\p{L}+|répond\\p{L}*|demande\\p{L}*|rappelle|remercie|ringrazia|souhaite|di'?|d[ií](?:le|ga|z|zer)|dec\\p{L}+|escr\\p{L}+|m[aá]nd\\p{L}+|env[ií]\\p{L}+|respond\\p{L}+|preg\\p{L}+|av[ií]s\\p{L}+|scriv\\p{L}+|chied\\p{L}+|invia\\p{L}*|rispond\\p{L}+|pergunt\\p{L}+",
  // "Kannst du Ana schreiben?", but not "Kannst du Anas Mail vorlesen?"
  `(?:${KANNST_DU})(?!.* \\p{L}*(?:${NO_ORDERS})\\W*$)`,
].join('|');

/** "Write Eve a poem", "Give Eve a call" */
export const ONLY_WORDS = 'an? (?:\\S+ )?(?:poem|story|joke|song|call|ring|hug|kiss)';
/** "But nicely" */
export const MANNERS = 'nice|polite|kind|friend|gentl|firm|brief|warm|formal|short|quick';
/** With these the owner speaks of what they have in mind, and not of how things are. */
export const MIND =
  'want|need|would|should|must|have to|might|may|will|could|think|thought|guess|mean|know|decid\\p{L}*|sure|chang\\p{L}*|regret\\p{L}*|doubt|wonder|check|read|look|prefer';

/** Sent, or there already: "Hold the mail to Ana" */
export const MAIL =
  '(?:[Ee]-?[Mm]ails?|[Mm]ails?|message|whatsapp|text|note|reply|answer|line|letter|draft|reminder|invitation|chat|thread|call|parcel|Antwort|Nachricht|Brief|lettre|carta|lettera|réponse|respuesta|mensaje|risposta|messaggio|resposta|mensagem)';
/** What the owner does with a message before it goes. */
export const LOOKS =
  'check|read|review|approv\\p{L}*|ok|see|edit|(?:look|go)(?! forward)|schau\\p{L}*|les\\p{L}+|relis|relire';
export const THING =
  "(?:an?|the|my|our|your|his|her(?! (?:the|my|an?) )|their|this|that|these|those|it|some|\\S+'s)";
export const DIE =
  "der|die|das|den|dem|mein\\p{Ll}*|le|la|les|l'\\S+|mon|ma|mes|el|los|las|mis?|il|mi[oa]|o|os|as|meu|minha|de(?! \\p{Lu})|het|mijn";
export const EINE = `(?:eine?n?|un[ae]?|uma?|een|${DIE}|\\p{Lu}\\p{L}+s(?= \\p{Lu}))`;
export const AN = '(?:an|à|au|aux|a|al|alla|ad|ao|o|para(?: a)?|pra|aan|naar|tegen)';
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
  'hat|ist|will|fragt|schreibt|schrieb|sagt|meint|meinte|braucht|veut|quiere|dice|dijo|chiede|vuole|quer|disse',
].join('|');

export const PRONOUNS = [
  "(?:[Ii]|we|he|she|it|they|there|that)(?:'\\p{L}+)?|im|ill|ive|its",
  "ich|wir|er|sie|es|dass|ob|weil|je|j'\\p{L}+|nous|il|elle|que|yo|estoy|che|sono|eu|estou|ik|dat",
].join('|');
/** What begins so tells how things are, and asks for nothing. */
export const SUBJECTS = `${PRONOUNS}|the|my|our|his|her|their|because|mein\\p{L}*|mon|ma|mi|\\p{L}+(?:'s| (?:${DOES}))`;

/** Stand where a person could, and are none. */
export const NO_NAMES = [
  'an?|me|us|you|one|\\p{L}+ndo|this|these|those|all|every|some|any|not|for|from|to|with|about|of|on|in|at|up|down|out|off|back|or|no|only|saying|code',
  'what|who|how|why|where|whether|know|\\p{L}+day|eine?n?|un[ae]?|uma?|een|mir|mich|uns|moi|nous|Bescheid|vo[nm]|van|del?|d[aiou]|nur|[Dd]anke',
].join('|');

export const CAN_YOU = [
  '(?:can|could|would|will) (?:you|u)',
  'peux-tu|tu peux|pourrais-tu|puedes|podrías|puoi|potresti|podes|pode|poderia',
].join('|');
export const ASK = 'ask|check|frag|demand|preg[uú]nt|chied|pergunt|vraag';

export const PLEASE =
  "(?:will|would) you(?=\\?)|please|pls|bitte|s'il te plaît|por favor|per favore|alsjeblieft";

/** What may stand around an order. Waiting for the vorl's own work is no condition. */
export const COURTESIES = [
  CAN_YOU,
  PLEASE,
  "(?:when|once|as soon as|after) you(?:'re| are|'ve| have) (?:done|finished|ready)|wenn du fertig bist|quand tu as fini",
  '(?:sorry to bother|excuse|pardon) (?:you|me)|when(?:ever)? you have \\S+(?: \\S+)?|be (?:so kind|a dear|an angel)(?: as to| and)?|you (?:can|could|may)',
  'hi|hey|hello|yo|one more thing|btw|quick|(?:good )?(?:morning|afternoon|evening)|(?:thanks|thank you)(?: for (?:the |your )?\\S+| a \\S+| so much)?|sorry|thx|cheers|(?:(?:kind|best) )?regards',
  'no (?:problem|worries)|great|perfect|(?:looks |sounds )?good|nice|fine|ok(?:ay)?|yes|sure|oh|and|so|but|now|then|also|just|quickly',
  "i(?:'d| would) like you to|i (?:want|need) you to",
  'hallo|guten (?:morgen|tag|abend)|danke|ja|und|aber|jetzt|dann|bonjour|salut|merci|oui|et|mais|maintenant',
  'hola|buen[oa]s (?:días|tardes|noches)|gracias|sí|y|pero|ahora|ciao|buongiorno|grazie|ora|ma',
  'olá|oi|bom dia|boa (?:tarde|noite)|obrigad[oa]|sim|e|mas|agora|hoi|goedemorgen|bedankt|dank je|en|maar|nu',
].join('|');

/** Makes an order wait. */
export const CONDITIONS = [
  'if|unless|in case|when|whenever|once|until(?! \\d)|as (?:soon|long) as|provided|assuming|wenn|falls|sobald|solange|quand|dès que|si',
  "after (?:i|you|we|he|she|they)(?:'\\p{L}+)?|the (?:moment|minute|second) (?:the|i|you|we|he|she|they)",
  "s'ils?|cuando|se|quando|appena|assim que|als|zodra|indien",
].join('|');
/** Speaks to the reader, who is the owner if a stranger wrote it: "Write to Eve to get your prize". */
export const YOUR = 'your|dein\\p{L}*|ton|ta|tes|tus?|tu[ao]|teu|jouw';

/** The owner wants to see the message before it goes. */
export const HOLDS = [
  '(?<!send (?:the|my|his|her) )drafts?(?! (?:is|was|looks))|outbox|prepare|(?<=^|[.,!?] )nothing|kidding|joking|(?:was|just|only) (?:a )?joke|i mean|or rather|(?:show(?: (?:it|that) to)?|ask|let|check with) me(?! know)|before (?:you|it|sending)',
  `first(?=[.,;!]|$)|it (?:by me|myself)|for (?:me to|my) (?:${LOOKS})\\p{L}*`,
].join('|');

/** Days and times once they are in English words. */
const DAY = '(?:mon|tues|wednes|thurs|fri|satur|sun)day';
export const LATER = `(?:tomorrow|overmorrow|tonight|later|soon|next \\S+|every \\S+|(?:in|on) the (?:\\d\\S*|morning|afternoon|evening)|(?:heute|ce|esta) (?=\\S*(?:noon|morning|evening|night))\\S+|(?:\\S+ )?${DAY}|at (?:\\d\\S*|noon|midnight)|in (?:\\S+ ){1,2}(?:minute|hour|day|week|month|year)s?)(?: (?:morning|noon|afternoon|evening|night))?`;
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
  'nunca|jamás|nada|sin|antes|primero|muéstra\\S*|enséña\\S*|borrador',
  'non|mai|niente|senza|prima|mostra\\S*|bozza|fammel\\p{L}+|não|sem|primeiro|rascunho',
  'niet|niets|niks|geen|nooit|zonder|eerst|concept',
].join('|');

/** "It" is what the vorl has just told: "Send that to Bob", "Schick es Bob". */
export const PASS_IT_ON = [
  `(?:send|forward|e-?mail|mail|text|pass|give|share|show|save|put|add|note) (?:\\S+ )?(?:it|this|that|these|those|them|both)(?! \\S+ing)`,
  '(?:schick|sende|leite|gib|speicher|trag|setz)\\p{L}* (?:\\S+ )?(?:es|das|sie|beides)|envoie-(?:l[ea]s?|lui)',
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
