/**
 * Lists the inbox's actions and decisions, with types derived from the lists, and phrases its
 * daily summary.
 */
export const INBOX_ACTIONS = ['reply', 'read', 'decide', 'ignore'] as const;
export type InboxAction = (typeof INBOX_ACTIONS)[number];

export const INBOX_DECISIONS = ['not_important', 'important', 'mute_sender'] as const;
export type InboxDecision = (typeof INBOX_DECISIONS)[number];

/** The inbox's daily summary in one line. */
export function digestText({
  looked,
  flagged,
  skipped,
}: Record<'looked' | 'flagged' | 'skipped', number>): string {
  // For a single message `flagged` alone picks the verb; `skipped` isn't read.
  if (looked === 1) return `I looked at 1 message and ${flagged > 0 ? 'flagged' : 'skipped'} it.`;
  return `I looked at ${looked} messages: ${flagged} flagged, ${skipped} skipped`;
}
