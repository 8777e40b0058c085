/** The inbox's daily summary in one line. */
export function digestText({
  looked,
  flagged,
  skipped,
}: Record<'looked' | 'flagged' | 'skipped', number>): string {
  if (looked === 1) return `I looked at 1 message and ${flagged > 0 ? 'flagged' : 'skipped'} it.`;
  return `I looked at ${looked} messages: ${flagged} flagged, ${skipped} skipped`;
}
