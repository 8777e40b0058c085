// The family's links, rules and reminders in words.

import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import type { AgeBand } from '../../../core/devices/family/policy.ts';
import type { FamilyReminder, FamilyStatus } from '../../../core/devices/family/relay/messages.ts';
import type { Effect, Level } from '../../../core/foundation/vocabulary/effects.ts';
import type { PolicyRule } from '../../../core/foundation/vocabulary/family.ts';
import { formatCounted } from '../../kit/words/counts.ts';
import { routineTime } from '../../kit/words/schedule-words.ts';
import { timeAgo } from '../../kit/words/times.ts';

export const AGE_BAND_CHOICES: { value: AgeBand; label: string }[] = [
  { value: '6-9', label: '6–9' },
  { value: '10-12', label: '10–12' },
  { value: '13-17', label: '13–17' },
];

/**
 * Each field names the policy switch that its row stands for; as const keeps those names as
 * literal types instead of plain strings.
 */
export const CHILD_SWITCHES = [
  {
    field: 'allowWeb',
    icon: 'globe',
    tint: 'blue',
    title: 'The web',
    detail: 'Searching, reading pages and finding products.',
  },
  {
    field: 'allowPlay',
    icon: 'sparkle',
    tint: 'orange',
    title: 'Play mode',
    detail: 'Streaks, sparkles and the village. They still choose whether to turn it on.',
  },
  {
    field: 'allowShop',
    icon: 'bag',
    tint: 'purple',
    title: 'The shop',
    detail: "Looking at items and wearing what's free or earned.",
  },
  {
    field: 'allowCheckIns',
    icon: 'smile',
    tint: 'green',
    title: 'Check-ins',
    detail: "A vorl saying hello when they've been away for a day. They choose per vorl.",
  },
] as const;

export const CHILD_RULES: { effect: Effect; label: string; note: string }[] = [
  {
    effect: 'communicate',
    label: 'Sending messages and emails',
    note: 'Telling other people things on their behalf. With “Never”, they sign in to no new account either.',
  },
  {
    effect: 'modify',
    label: 'Changing things in apps',
    note: 'Editing, creating or updating in the apps a vorl can use.',
  },
  { effect: 'delete', label: 'Deleting things', note: 'Removing files or other work.' },
  { effect: 'purchase', label: 'Buying things', note: 'Anything that costs money.' },
  { effect: 'install', label: 'Installing apps', note: 'Adding new apps for a vorl to use, also by hand.' },
];

export const RULE_CHOICES = [
  { value: 'own', label: 'Default' },
  { value: 'ask', label: 'Ask first' },
  { value: 'never', label: 'Never' },
] as const;
/**
 * Taken from the choices above, so a new choice widens this type as well.
 */
type RuleChoice = (typeof RULE_CHOICES)[number]['value'];

/** As the child reads them. */
export const CHILD_LEVEL_LABELS: Partial<Record<Level, string>> = {
  never: 'Never',
  handoff: 'Only you can',
  ask: 'Asks you first',
  on_request: 'Only when you ask',
};

/**
 * Fits a stored rule into the three choices. No rule for the effect gives 'own', 'handoff' is
 * shown as 'ask', and other levels also fall back to 'own'.
 */
export function childRuleLevel(rules: PolicyRule[], effect: Effect): RuleChoice {
  const level = rules.find((rule) => rule.effect === effect)?.level;
  if (level === 'never') return 'never';
  return level === 'ask' || level === 'handoff' ? 'ask' : 'own';
}

/**
 * Returns a new list and leaves the given one alone. The old rule for the effect is taken out
 * first, so there is at most one afterwards, placed last.
 */
export function setChildRule(rules: PolicyRule[], effect: Effect, choice: RuleChoice): PolicyRule[] {
  const others = rules.filter((rule) => rule.effect !== effect);
  // The default is stored as the absence of a rule: choosing 'own' for 'delete' in a list with
  // 'delete' and 'install' leaves just 'install'.
  return choice === 'own' ? others : [...others, { effect, level: choice }];
}

export function inviteExpiryText(expiresAt: string, now = Date.now()): string {
  const left = Date.parse(expiresAt) - now;
  if (left <= 0) return 'It has run out';
  // Rounds to the nearest hour before a wording is picked: 0.4 becomes 0 and reads as under an
  // hour, 47.4 becomes 47 hours, and 47.6 becomes 48, which is shown as 2 days.
  const hours = Math.round(left / 3_600_000);
  if (hours < 1) return 'It works for under an hour';
  return `It works for another ${hours < 48 ? formatCounted(hours, 'hour') : formatCounted(Math.round(hours / 24), 'day')}`;
}

/** The line below a child's name in the guardian's list. */
export function familyLinkSummary({ state, invite, status, policyApplied }: FamilyLink): string {
  // A waiting link has no device on the other side yet, so the invitation is described before any
  // status is looked at.
  if (state === 'waiting')
    return invite ? `Waiting to join · ${inviteExpiryText(invite.expiresAt)}` : 'Invitation ran out';
  if (!status) return 'Linked · waiting for their first update';
  const chatted = status.lastActiveAt ? `last chatted ${timeAgo(status.lastActiveAt)}` : "hasn't chatted yet";
  // The last part shows only until the child's device has applied the latest policy; otherwise
  // dotted drops it.
  return dotted(formatCounted(status.vorlCount, 'vorl'), chatted, !policyApplied && 'updating');
}

/**
 * Like the summary in the list, but without the vorl count and with play mode.
 */
export function activityLine(status: FamilyStatus | null): string {
  if (!status) return 'Waiting for their first update';
  const chatted = status.lastActiveAt ? `Last chatted ${timeAgo(status.lastActiveAt)}` : "Hasn't chatted yet";
  return dotted(chatted, status.playMode && 'Play mode on');
}

/**
 * The device's name is left out when it isn't known.
 */
export function syncLine({ policyApplied, deviceName, peerName }: FamilyLink): string {
  if (policyApplied) return deviceName ? `Up to date on ${deviceName}` : 'Up to date';
  return `Waiting for ${peerName}'s device to pick up your latest changes. It checks in every few minutes while Vorls is open.`;
}

/**
 * A missing status and an empty time zone both become undefined, so callers have one case to check
 * for an unknown clock.
 */
export const linkTimeZone = ({ status }: FamilyLink): string | undefined => status?.timezone || undefined;

/**
 * Adds the status only when it says something unusual, such as paused or done; an active reminder
 * shows just its time.
 */
export const reminderWhen = ({ schedule, status }: FamilyReminder, zone?: string): string =>
  dotted(routineTime(schedule, { zone }), status !== 'active' && status);

/** What the child's device has told of it; "" for nothing. */
export function reminderNote({ status }: FamilyLink, reminder: FamilyReminder): string {
  // The status holds entries of reminder id, event and time. For each event the last matching
  // entry counts, so a daily reminder shows its latest delivery, not its first. An event without
  // an entry gives undefined.
  const [said, done] = ['delivered', 'done'].map(
    (wanted) => status?.reminders.findLast(([id, what]) => id === reminder.id && what === wanted)?.[2],
  );
  return dotted(said && `Said ${timeAgo(said)}`, done && `ticked off ${timeAgo(done)}`);
}

/**
 * Joins the parts that have text and skips false, undefined and empty ones, so callers can write
 * conditions inline. With nothing left the result is an empty string, and a single part gets no
 * dot.
 */
const dotted = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ');
