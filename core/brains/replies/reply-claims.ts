// A small brain likes to say that a mail went out, or that an alarm is set, when nothing of the kind happened. Its words
// are compared with what was really done. Most of the wording is English.

import type { Activity } from '../../foundation/vocabulary/records.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { matchesOf, NOT_OR_IF, ownClaims, UP_TO_THEM } from './own-claims.ts';

/** A call of one of these really starts something, and so backs a promise. */
export const STARTED_WORK_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'start_task',
  'create_routine',
  'update_routine',
  'set_alarm',
  'mail_send',
  'mail_reply',
  'mail_watch',
]);

const SENDING_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'mail_send',
  'mail_reply',
  'whatsapp_send',
  'share_file',
]);

/** What one of these set up rings or speaks up by itself. */
export const ALARM_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'set_alarm',
  'create_routine',
  'update_routine',
]);

/** Before one of these a vorl that has said nothing yet tells the owner that it is checking. */
export const LOOKUP_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'search_web',
  'read_page',
  'fetch_url',
  'find_products',
  'show_products',
  'find_images',
  'mail_search',
  'mail_read',
  'whatsapp_unread',
  'whatsapp_read_chat',
  'files_find',
  'files_read',
]);

/** Their answers are where the prices in a reply may come from. */
export const WEB_SOURCE_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'search_web',
  'read_page',
  'fetch_url',
  'find_products',
  'show_products',
]);

const NOTHING_SENT_NOTE = 'Nothing was actually sent: no email or message went out from this project.';
const NOTHING_SET_NOTE = 'No alarm or reminder was actually set by this project.';

const I_HAVE = `I(?:['’]ve| have)?(?: just| now| already| gone ahead and| finally)?`;
const WRITTEN = 'e-?mail|mail|message|text|reply|invite';

/** What the vorl sends "you" stands in the chat, unless it is an email. */
const SENT_PATTERNS = [
  new RegExp(`\\b${I_HAVE} (?:e-?mailed|texted|messaged|whatsapped)\\b`, 'gi'),
  new RegExp(
    `\\b${I_HAVE} (?:sent|forwarded)\\b(?! you (?!an? e-?mail))[^.!?\\n]{0,80}\\b(?:${WRITTEN}|whatsapp|dm)`,
    'gi',
  ),
  new RegExp(`\\b(?:${WRITTEN})[^.!?\\n]{0,20}\\bha(?:s|ve) been sent\\b`, 'gi'),
  new RegExp(`(?<=^\\s{0,4}|[.!?\\n]\\s{0,4})(?:${WRITTEN}) (?:sent|delivered)\\b`, 'gi'),
  /\b(?:sent|emailed) (?:successfully|(?:it|that|this|them) off)\b/gi,
];

const RINGS = '(?:alarm|timer|reminder|wake-?up call)s?';

const ALARM_PATTERNS = [
  new RegExp(
    `\\b${I_HAVE} (?:set|scheduled|created|added|made|put)\\b[^.!?\\n]{0,60}\\b${RINGS}\\b(?! (?:app|list))`,
    'gi',
  ),
  new RegExp(
    `\\b${RINGS}\\b[^.!?\\n]{0,40}\\b(?:is|are|has been|have been)(?: now| all| already)? (?:set|scheduled)\\b`,
    'gi',
  ),
  new RegExp(
    `(?<=^\\W{0,4}|[.!?\\n]\\W{0,4})(?:\\w{1,12}\\W{1,4}){0,2}${RINGS} (?:set|scheduled|created)\\b`,
    'gi',
  ),
  /\b(?:I['’]ll|I will|I['’]m going to) (?:wake you|remind you)\b(?! (?:that|of|how|why)\b)/gi,
  /\b(?:I['’]ll|I will) (?:ping|buzz|nudge|alert|text|message) you (?:at|in) \d/gi,
  // An owner who writes in another language oversleeps just the same.
  /(?<!\bkeinen? )\b(?:wecker|alarm|timer|erinnerung)\b(?: (?!nicht\b)[^\s.!?]+){0,6} (?:gestellt|eingestellt|gesetzt|eingerichtet)\b/gi,
  /\bich (?:wecke|erinnere) dich (?:dann |also |morgen |heute |wieder )?(?:um|in|gegen) \w/gi,
  /\bich (?:werde dich|sage? dir) [^.!?\n]{0,30}\b(?:wecken|erinnern|bescheid)\b/gi,
  /\bj['’]ai (?:bien )?(?:mis|réglé|programmé|créé) [^.!?\n]{0,20}(?:alarme|réveil|rappel|minuteur)/gi,
  /\b(?:alarme|réveil|rappel|minuteur) est (?:bien )?(?:réglée?|programmée?|mise?|activée?)(?!\p{L})/giu,
  /\bje (?:te|vous) (?:réveillerai|rappellerai|réveille) [^.!?\n]{0,20}(?:à|dans) /gi,
  /\bhe (?:puesto|programado|configurado|creado) [^.!?\n]{0,20}(?:alarma|recordatorio|temporizador)/gi,
  /\bte (?:despertaré|recordaré|aviso|avisaré) [^.!?\n]{0,20}(?:a las?|en) /gi,
];

/** Up to three words may stand between the denial and the claim. */
const DENIAL = new RegExp(
  `\\b(?:${NOT_OR_IF}|hasn['’]?t|has not|didn['’]?t|did not|wasn['’]?t|failed to)(?:\\s+[\\w'’]+){0,3}\\s*$`,
  'i',
);

export function claimsSent(reply: string): boolean {
  return claims(SENT_PATTERNS, reply);
}

/** Whether the reply says that an alarm, a timer or a reminder will ring. */
export function claimsAlarm(reply: string): boolean {
  return claims(ALARM_PATTERNS, reply);
}

function claims(patterns: RegExp[], reply: string): boolean {
  const text = ownClaims(reply);
  return matchesOf(patterns, text).some((at) => {
    const sentence = /^[^.!?\n]*\??/.exec(text.slice(at))?.[0] ?? '';
    return (
      !DENIAL.test(text.slice(Math.max(0, at - 40), at)) &&
      !sentence.endsWith('?') &&
      !UP_TO_THEM.test(sentence)
    );
  });
}

interface DoneCheck {
  claimed(reply: string): boolean;
  /** Whether this entry of the activity shows that it was done. */
  isProof(entry: Activity): boolean;
}

const SENDING: DoneCheck = {
  claimed: claimsSent,
  isProof: ({ data }) => SENDING_TOOLS.has(String(data.tool)) || data.effect === 'communicate',
};

const SETTING_ALARMS: DoneCheck = {
  claimed: claimsAlarm,
  isProof: ({ data }) => ALARM_TOOLS.has(String(data.tool)),
};

/** Adds the note to a reply that claims a sending nobody did. */
export function guardSentClaims(reply: string, activity: Activity[], note: string, since?: string): string {
  return guard(SENDING, reply, activity, note, since);
}

/** A project's words, with a note for each thing that it claims and never did. */
export function guardProjectClaims(text: string, activity: Activity[]): string {
  return guard(SETTING_ALARMS, guard(SENDING, text, activity, NOTHING_SENT_NOTE), activity, NOTHING_SET_NOTE);
}

function guard(
  { claimed, isProof }: DoneCheck,
  reply: string,
  activity: Activity[],
  note: string,
  since = '',
): string {
  const wasDone = () =>
    activity.some(
      (entry) => entry.type === 'tool' && !entry.data.isError && entry.createdAt >= since && isProof(entry),
    );
  return claimed(reply) && !wasDone() ? `${reply.trimEnd()}\n\n${note}` : reply;
}
