// The words by which the rules judge a message, in English, Dutch, Afrikaans, German, French, Spanish, Portuguese and
// Italian. All are looked for in folded text, and so are written without accents.

import type { InboxAction } from '../../../foundation/vocabulary/inbox-words.ts';

/** The weightiest first. */
export const TOPICS = {
  payment: { reason: 'mentions a payment problem', action: 'decide' },
  security: { reason: 'looks like a security alert', action: 'decide' },
  deadline: { reason: 'mentions a deadline', action: 'decide' },
  urgent: { reason: 'sounds urgent', action: 'read' },
  interview: { reason: 'is about an interview', action: 'reply' },
  invoice: { reason: 'mentions an invoice', action: 'read' },
  appointment: { reason: 'mentions an appointment', action: 'read' },
  confirm: { reason: 'asks you to confirm something', action: 'reply' },
} satisfies Record<string, { reason: string; action: InboxAction }>;

/**
 * Taken from the keys of TOPICS, which satisfies leaves as they are written, so a misspelt topic
 * in the lists below doesn't compile.
 */
export type Topic = keyof typeof TOPICS;

/** These count even when a machine says them. */
export const STRONG_TOPICS: Topic[] = ['payment', 'security', 'deadline'];

export interface Keyword {
  topic: Topic;
  /**
   * From an unknown sender, a word of weight 2 settles the matter and one of weight 1 leaves it
   * open: “überfällig” gives importance 2 as decided, while “The rent is due” gives 1 and asks.
   */
  weight: 1 | 2;
  pattern: RegExp;
}

/** Patterns between semicolons, as one; "…" stands for the rest of a word. */
function anyOf(phrases: string): string {
  // The phrases are pieces of a regular expression, so groups, classes and “?” work in them, but a
  // semicolon can't be part of one. The split also takes the line breaks and indents after a
  // semicolon, which lets the lists run over several lines. “spoed…; eilig” becomes
  // (?:spoed\w*|eilig). A semicolon at the end would add an empty phrase, which matches anywhere.
  return `(?:${phrases.replaceAll('…', '\\w*').split(/;\s*/).join('|')})`;
}

/**
 * Whole words only: “sale” is found in “big sale!” but not in “wholesale” or “sales”. Without the
 * i flag, capitals don't match, so the text must be in lower case. Without the g flag, the shared
 * pattern remembers no position between calls.
 */
function asWords(phrases: string): RegExp {
  return new RegExp(`(?<![a-z0-9])${anyOf(phrases)}(?![a-z0-9])`);
}

/**
 * Finds a phrase at the start of the text or after “.”, “!” or “?” and white space. So “hi. kannst
 * du morgen” matches “kannst du”, but after a comma it would not. Each space in a phrase stands
 * for any run of white space.
 */
function atSentenceStart(phrases: string): RegExp {
  return new RegExp(`(?:^|[.!?]\\s+)${anyOf(phrases).replaceAll(' ', '\\s+')}\\b`);
}

function keyword(topic: Topic, weight: 1 | 2, phrases: string): Keyword {
  return { topic, weight, pattern: asWords(phrases) };
}

/**
 * A topic may stand here more than once: deadline has a heavy entry and a light one. “Overdue”
 * matches only the heavy one, since a letter comes before its “due”, but “past due” matches both.
 * Endings must be spelt out or left open with “…”: “betaling misluk” doesn't cover “betaling
 * mislukt”, which has a phrase of its own.
 */
export const INBOX_KEYWORDS: Keyword[] = [
  keyword(
    'payment',
    2,
    `payment (has |was )?(failed|declined|unsuccessful|rejected|problem|issue|overdue|required);
    (failed|declined|unsuccessful|rejected) payment; card (was |has been )?declined;
    unable to (process|charge|collect); billing (problem|issue|error); insufficient funds; unpaid;
    betaling (het )?misluk; zahlung (fehlgeschlagen|abgelehnt); paiement (refuse|echoue); pago (rechazado|fallido);
    pagamento (recusado|falhou|rifiutato|fallito); betaling (mislukt|geweigerd)`,
  ),
  keyword(
    'security',
    2,
    `security (alert|warning|notice); suspicious (activity|sign[ -]?in|log[ -]?in|transaction); unauthori[sz]ed;
    unusual (activity|sign[ -]?in|log[ -]?in); new (sign[ -]?in|log[ -]?in); account (locked|suspended|hacked|disabled);
    compromised; sekuriteitswaarskuwing; verdagte aktiwiteit; sicherheitswarnung; verdachtige aktivitat;
    alerte de securite; activite suspecte; alerta de seguridad; actividad sospechosa; alerta de seguranca;
    atividade suspeita; avviso di sicurezza; attivita sospetta; beveiligingsmelding; verdachte activiteit`,
  ),
  keyword(
    'deadline',
    2,
    `deadline; overdue; past due; final (notice|reminder|warning|demand); last (day|warning);
    expires? (today|tomorrow|soon|tonight|in [0-9]+ (day|hour)s?); expiring (today|tomorrow|soon); sperdatum;
    agterstallig; finale kennisgewing; frist; uberfallig; mahnung; echeance; prazo; scadenza; vervaldatum;
    achterstallig; vencimiento; vencid[oa]; vencimento; fecha limite`,
  ),
  keyword(
    'urgent',
    2,
    `urgent(ly|e)?; asap; immediately; right away; emergency; time sensitive; high priority; dringend…;
    so gou (as )?moontlik; spoed…; eilig; sofort`,
  ),
  keyword(
    'interview',
    2,
    'interviews?; job offer; offer letter; sollicitatiegesprek; vorstellungsgesprach; entrevista; colloquio',
  ),
  keyword('deadline', 1, 'due(?! to); verskuldig; fallig; vence; zahlbar'),
  keyword(
    'invoice',
    1,
    'invoices?; faktuur; fakture; rechnung(en)?; factures?; facturas?; fatura; fattura; factuur; facturen',
  ),
  keyword(
    'appointment',
    1,
    `appointments?; afspraak; afsprake; termine?; rendez vous; citas?; consulta; appuntamento; reservation;
    booking confirm…; reschedul…`,
  ),
  keyword(
    'confirm',
    1,
    `verify; verification (needed|required); verifieer; verifizier…; bevestig…; bestatigen; confirmer; confirmare?;
    (action|response) required; please (respond|reply|confirm); reply (needed|required); rsvp; awaiting your;
    waiting for your; antwoord asseblief; bitte antworten; veuillez (repondre|confirmer);
    por favor (responde|confirma)`,
  ),
];

/**
 * Tested against a whole address in lower case, since it needs the “@”. After the word only a
 * separator and a tail may follow: “no-reply+bills@” matches, “noreplyteam@” and “robotics@”
 * don't.
 */
export const AUTOMATED_LOCAL_PARTS = new RegExp(
  `^${anyOf(`no[-_.]?reply; do[-_.]?not[-_.]?reply; mailer[-_.]?daemon; postmaster; bounces?; notifications?; notify;
    newsletters?; news; updates?; digest; alerts?; marketing; promotions?; promo; deals; offers; receipts?; automated;
    auto[-_.]?reply; system; robot; bot`)}(?:[-_.+][^@]*)?@`,
);

/**
 * Unlike the word lists, this has no boundary at the end, so “afmeld” also finds “afmelden” and
 * “newsletter” finds “newsletters”.
 */
export const BULK_PHRASES = new RegExp(
  `(?<![a-z0-9])${anyOf(`unsubscribe; view (this )?(email )?in (your )?browser; you are receiving this;
    manage (your )?(email )?preferences; this is an automated; automated message; do not reply to this; newsletter;
    (weekly|daily|monthly) (digest|roundup|summary); order confirmation; your receipt; receipt for;
    your order (has )?(shipped|been shipped|is on its way); tracking number; one time (code|password);
    verification code; your (login |security |sign ?in )?code is; statement is ready; abmelden; afmeld; desabonner;
    cancelar suscripcion`)}`,
);

/**
 * For a stranger these outweigh even a payment problem: “Card was declined, 50% off” is ignored,
 * while “Card was declined. Unsubscribe” is not.
 */
export const PROMO_WORDS = asWords(
  `[0-9]{1,3}% ?off; sale; discounts?; coupons?; promo; promotions?; promocodes?; deals?; free shipping; limited time;
  special offer; shop now; buy now; black friday; cyber monday; save up to; exclusive offer; aanbieding; korting…;
  rabatt…; angebot; soldes; oferta; descuento; desconto`,
);

/**
 * Matches anywhere, so “Lunch?” is a question without any question word.
 */
export const QUESTION_MARK = /[?？¿]/;

/**
 * Catches questions that lack a question mark. Only the first word of a sentence counts: “when can
 * you come” matches, “tell me when” doesn't.
 */
export const QUESTION_WORD = atSentenceStart(
  `when; what; where; who; how; why; wanneer; waar; wie; hoe; hoekom; wat; wann; wo; warum; wer; quand; comment;
  pourquoi; cuando; donde; como; por que; waarom; quando; dove; perche`,
);

/**
 * The verb must come before the pronoun, so “can you” matches and “you can” doesn't. “Puedes” and
 * “podrias” need no pronoun, because the Spanish verb already says who is meant.
 */
export const DIRECT_ASK = atSentenceStart(
  `(can|could|would|will|do|did|are|have|may|shall) (you|u); (kan|sal|wil|het) jy;
  (kannst|konntest|wurdest|wirst|hast|bist|habt) du; (peux|pouvez|as|es|avez|etes)(-| )(tu|vous); puedes; podrias;
  (kun|kunt|heb|ben|wil) (je|jij|u)`,
);

/**
 * The boundaries matter most for words as short as “u” and “tu”, which would otherwise be found
 * inside many others.
 */
export const SECOND_PERSON = asWords(
  'your?; u; jy; jou; jul; jij; du; deine?; vous; votre; tu; ton; usted; voces?',
);
