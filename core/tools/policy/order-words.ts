// How a message is ordered, told and held back, in the languages that Kelvo's owners write most. In others the owner is asked.

export const TELLS_ELSEWHERE = [
  '(?:sag|schreib|wünsch|grüß|frag|antwort|erinner|dank|teil|bitt|gratulier|informier|bestätig)(?:e?|en Sie)|vertel|vraag|zeg|schrijf|antwoord|bedank|herinner|feliciteer',
  "dis|dire|écri\\p{L}+|répond\\p{L}*|demande\\p{L}*|rappelle|remercie|préviens|félicite|informe|propose|di'?|d[ií](?:le|ga|z|zer)|dec\\p{L}+|escr\\p{L}+",
  'respond\\p{L}+|preg\\p{L}+|av[ií]s\\p{L}+|scriv\\p{L}+|chied\\p{L}+|rispond\\p{L}+|pergunt\\p{L}+',
  // But not "Cuentame", which is for the owner.
  '(?!\\p{L}*(?:me|mi)(?!\\p{L}))(?:cont[eé]st|agrad[eé]c|felicit|recuerd|recu[eé]rd|ricord|ringrazi|avvis|lembr|convid)\\p{L}+|(?:invit|inform|confirm)a',
].join('|');
export const GIVES_ELSEWHERE =
  '(?:schick|send|leit)(?:e?|en Sie)|gib|stuur|envo\\p{L}+|m[aá]nd\\p{L}+|env[ií]\\p{L}+|invia\\p{L}*';
/** With these, the owner has somebody told something. */
export const TELLS =
  'tell|ask|wish|write|te?xt|message|msg|e-?mail|mail|whats ?app|reply|answer|respond|remind|invite|thank|congratulate|inform|notify|warn|update|ping|apologi[sz]e|greet|say(?= to)';
/** With these, somebody gets a thing. */
export const GIVES = 'send|forward|fwd|share|give|pass|drop|shoot';
/** What sends a message. */
export const SENDS = `${TELLS}|${GIVES}|draft|say|let|accept|decline|confirm|check(?= with)|${TELLS_ELSEWHERE}|${GIVES_ELSEWHERE}`;

/** What somebody gets in mere words: "a thumbs up", "my love", but no "love letter" */
export const HUGS =
  '(?:(?:an?|my|our|lots of|big|warm|best|kind|einen?|viele|liebe|une?|um) )*(?:love|hugs?|kiss(?:es)?|thumbs?[ -]up|heads[ -]up|regards|wishes|greetings|grüße|kuss|beso|abrazo|bisou|bacio|beijo|abraço)(?=$|[,.!]| (?:to|an|à|al?|from|for|that|von|de) )';
/** How begins what somebody is told without a verb. */
export const GREETS = `h(?:i|ello|ey)|yes|no|ok(?:ay)?|thank(?:s| you)|danke|merci|gra(?:cias|zie)|obrigad[oa]|bedankt|sorry|congrat\\p{L}+|(?:good)?bye|happy|good|merry|fine|great|bon(?:ne)?|buon[ao]?|feliz|sí|sim|oui|ja|nein|non|não|${HUGS}`;

/** What the owner does with a message before it goes. */
export const READS =
  '(?:re-?)?read|rewrite|see|look|check(?! with)|review|approve|edit|(?:vor)?(?:les|lies|schau|prüf)\\p{L}*|re?lis|re?lire|le[ae]|leer|revis\\p{L}+|legg\\p{L}+|lê|ler|lees|lezen|traduc\\p{L}+';
export const MAIL = '(?:(?:e-?mail|mail|message)s?|text|note|reply|answer|letter)';
export const A_MESSAGE =
  '(?:(?:an?|een|eine?|une?|una|uma?) (?:quick )?)?(?:message|line|text|sms|whats ?app|e-?mail|mail|nachricht|bescheid|mensaje|messaggio|mensagem|bericht(?:je)?)(?![\\p{L}])';
/** What else the vorl does with a message that is there. */
export const LOOKS = [
  `${READS}|show|find|search|sum up|summari[sz]e|translate|compare|correct|add|put|save|book|buy|plan|think|suggest|help|explain|open|list|create|build|sort|continue|start|begin|set|order|pay|play|turn|prepare|delete|call|llama|chiama|appelle|ruf`,
  '(?:zeig|such|find|fass|übersetz|lösch|stell|änder)\\p{L}*|montre\\p{L}*|cherche|traduis|muestra\\p{L}*|busca|mostra\\p{L}*|cerca|procura|toon|zoek',
].join('|');

/** The owner doesn't mean it to go, or wants to see it before. */
export const DRAFTS = [
  '(?<!send (?:the|my|his|her) )drafts?(?! (?:is|was|looks))|outbox|show (?:(?:it|that) to )?me|(?:ask|let|check with) me(?! know)|kidding|joking|joke|jk',
  'it (?:by me|myself)|before (?:you|it|sending)|first(?=[.,;!]|$)|(?:for me to|my) (?:read|check|look|see|approv|edit|ok)\\p{L}*',
  'prepar\\p{L}*|prépare|entwurf|brouillon|borrador|bozza|rascunho|concept',
].join('|');
export const CALLS_OFF =
  "no|not(?! (?:com|feel|work)ing)|never|\\p{L}{1,9}n't|dont|cannot|stop|wait|cancel|forget|leave|halt|nein";
/** The owner holds it back or takes it back. */
export const HOLDS = [
  'nothing|yet|nvm|h+m+|na+h|nope|hold|hang on|oops|undo|scra(?:p|tch)|delete|ignore|i mean|^or|or rather|thought|chang\\p{L}* my mind',
  'nichts?|keine?[mnrs]?|nie|niemals|ohne|später|erst|zuerst|vorher|noch|warte|zeige?|vergiss|lass',
  "n'\\S+|pas|jamais|rien|sans|avant|d'abord|attends|laisse|oublie|nunca|jamás|nada|sin|antes|primero|espera|enséña\\S*|olv[ií]da\\p{L}*",
  'non|mai|niente|senza|prima|aspetta|fammel\\p{L}+|lascia|não|sem|primeiro|deixa|niet|niets|niks|geen|nooit|zonder|eerst|wacht|laat maar',
].join('|');

/** How a text goes on from the one before. */
export const AND = 'and|also|und|auch|et|aussi|y|também|e|también';
/** How it begins to take that back. */
export const NO = 'no+|nope|na+h|nein|non|não|nee';

/** Behind these comes a second thing. */
export const REASONS =
  "but|because|'?cause|cuz|though|although|aber|weil|obwohl|mais|parce que|pero|porque|perché|mas|maar|omdat";

/** Makes an order wait. */
export const CONDITIONS = [
  'if|unless|in case|when|whenever|(?<!las )once|as (?:soon|long) as|provided|assuming|pending|or (?:is|should|shall)|should (?:the|my)|after (?:i|you|we|he|she|they)',
  '(?:(?:the|next) )+(?:moment|minute|second|day|time) (?:i|we|you|he|she|they|it|the|my)|so long as|subject to|worst case|(?:or|but) maybe not',
  "wenn'?s?|falls|sobald|solange|quand|dès que|si|s'ils?|cuando|se|quando|appena|assim que|als|zodra|indien",
].join('|');
/** So does a time, here in English words. */
export const LATER = [
  'tomorrow|overmorrow|tonight|later|soon|(?:next|nächste\\p{L}*) \\S+|every \\S+|(?:(?:on|this) )?(?:mon|tues|wednes|thurs|fri|satur|sun)day|(?:in|on) the (?:\\d\\S*|day|morning|afternoon|evening)',
  '(?:at|(?<!look(?:ing)? )after|before|around) (?:\\d\\S*|noon|midnight|\\p{L}{3,})(?<! all| ours)|in (?:\\S+ ){1,2}(?:minute|hour|day|week|month|year)s?|(?:this|heute|ce|esta) (?:\\S*noon|evening|night)',
].join('|');

/** What is the owner's own: "his mum" isn't. */
export const MY =
  'the|my|our|der|die|das|den|dem|mein\\p{Ll}*|le|la|les|mon|ma|mes|el|los|las|mis?|il|mi[oa]|o|os|as|meu|minha|de(?! \\p{Lu})|het|mijn';
/** What may stand before a person. */
export const ARTICLES = `${MY}|your|his|her|their|l'\\S+`;
/** So may these, behind an order. */
export const SMALL = 'mal|doch|bitte|schnell|du|[Ss]ie|je';
/** What stands before whom a message goes to. */
export const TO = 'to|an|à|au|aux|a|al|alla|ad|ao|para|pra|aan|naar|tegen';
/** Behind these stands who or what is spoken of. */
export const BESIDE = 'with|from|in|of|for|about|on|at|by|and|or';
/** "Bob just called" tells of him. */
export const DOES = [
  "just|did|has|had|is|(?:is|are|was|has|does|did)n'?t|was|were|are|will|would|can|could|should|ask(?:s|ed)|called|wr(?:ites?|ote)|sa(?:ys|id)|told|wants|needs|sen(?:t|ds)|got|left",
  'gave|made|forwarded|looks|sounds|works|starts|goes|comes|arrives|leaves|lands|costs|opens|closes|ends|hurts|hat|ist|fragt|schreibt|schrieb|sagt|meinte?|braucht|veut|quiere|dice|dijo|chiede|vuole|quer|disse',
].join('|');
export const PRONOUNS = [
  "(?:[Ii]|we|he|she|it|they|there|that)(?:'\\p{L}+)?|im|ill|ive|its|thats",
  "ich|wir|er|sie|es|dass|ob|weil|je|j'\\p{L}+|nous|il|elle|que|yo|estoy|che|sono|eu|estou|ik|hij|dat",
].join('|');
/** What begins so tells how things are, and asks for nothing. */
export const SUBJECTS = `${PRONOUNS}|the|my|our|his|her|their|because|mein\\p{L}*|mon|ma|mi|\\p{L}+(?:'s| (?:${DOES}))`;
export const CAN_YOU = [
  '(?:can|could|would|will) (?:you|u)(?: maybe)?',
  'peux-tu|tu peux|pourrais-tu|puedes|podrías|puoi|potresti|podes|pode|poderia',
].join('|');
export const KANNST_DU = '(?:kannst|könntest|würdest) du|(?:könnten|würden) Sie|(?:kun|kan|wil) je';
export const PLEASE =
  "(?:will|would) you(?=\\?)|please|pls|bitte|s'il te plaît|por favor|per favore|alsjeblieft";
/** What may stand around an order. Waiting for the vorl's own work is no condition. */
export const COURTESIES = [
  CAN_YOU,
  PLEASE,
  "(?:when|once|as soon as|after) you(?:'re| are|'ve| have) (?:done|finished|ready)|wenn du fertig bist|quand tu as fini",
  '(?:sorry to bother|excuse|pardon) (?:you|me)|when(?:ever)? you have \\S+(?: \\S+)?|be (?:so kind|a dear|an angel)(?: as to| and)?|you (?:can|could|may)',
  'hi|hey|hello|yo|one more thing|btw|quick(?: one| favou?r)?|(?:good )?(?:morning|afternoon|evening)|(?:thanks|thank you)(?: for (?:the |your )?\\S+| a \\S+| so much)?|sorry|thx|cheers|(?:(?:kind|best) )?regards',
  "no (?:problem|worries|rush|hurry)|don't worry|great|perfect|(?:i )?(?:love|like) it|(?:looks |sounds )?good|nice|fine|ok(?:ay)?|y(?:es|ep|up|eah)|sure|oh|ugh|lol|and|so|but|now|then|also|just|kindly|quickly",
  "i(?:'d| would) like you to|i (?:want|need) you to",
  'hallo|guten (?:morgen|tag|abend)|danke|ja|und|aber|jetzt|dann|bonjour|salut|merci|oui|et|mais|maintenant',
  'hola|buen[oa]s (?:días|tardes|noches)|gracias|sí|y|pero|ahora|ciao|buongiorno|grazie|ora|ma',
  'olá|oi|bom dia|boa (?:tarde|noite)|obrigad[oa]|sim|e|mas|agora|hoi|goedemorgen|bedankt|dank je|en|maar|nu',
].join('|');

/** Words of one line stand for the same person. */
export const FAMILY_NICKNAMES = [
  'mom mum mommy mummy mama mamma maman madre mutti mutter mae moeder mother mam ma mommie',
  'dad daddy dada papa padre vater pai vader pa pops father',
  'bro brother bruh bruv boet',
  'sis sister sissy',
  'gran granny grandma grandmother nan nana nanna gogo ouma oumie',
  'grandpa granddad grandad grandfather gramps oupa',
  'wife wifey',
  'husband hubby',
].map((line) => line.split(' '));

/** Whom one speaks of without a name: "My boss hates Tom", "Tom's wife". */
export const PEOPLE = [
  FAMILY_NICKNAMES.flat().join('|'),
  'brother|sons?|daughter|child(?:ren)?|kids?|uncle|aunt|cousin|nephew|niece|parents|partner|fianc[eé]+|ex|(?:girl|boy)?friends?|boss|manager|colleague',
  'doctor|dentist|nurse|therapist|lawyer|teacher|coach|landlord|landlady|neighbou?r|plumber|client|agent|guy|man|woman|girl|boy|lady',
].join('|');
