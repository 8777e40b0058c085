import type { Store } from '../../foundation/storage/store.ts';
import { type GroupLabel, groupLabels } from '../../foundation/vocabulary/group-names.ts';
import type { Group, Vorl } from '../../foundation/vocabulary/records.ts';

/** A vorl and what it is called in its group. */
export interface Member extends GroupLabel {
  vorl: Vorl;
}

/** A group as one of its members sees it. */
export interface Seat {
  group: Group;
  vorl: Vorl;
  /** What the others call it. */
  label: string;
  /** It knows nothing of what was said earlier. */
  joinedAt: string;
  roster: Member[];
  /** The labels of the other members. */
  others: string[];
}

/** The members that exist, in their order. */
export function rosterOf(store: Store, { members }: Group): Member[] {
  const vorls = members.flatMap(({ vorlId }) => store.getVorl(vorlId) ?? []);
  return groupLabels(vorls).map((label, at) => ({ ...label, vorl: vorls[at] as Vorl }));
}

/** Null when the vorl is not in the group any more. */
export function seatOf(store: Store, group: Group, vorlId: string): Seat | null {
  const roster = rosterOf(store, group);
  const own = roster.find((member) => member.vorlId === vorlId);
  const membership = group.members.find((member) => member.vorlId === vorlId);
  if (!own || !membership) return null;
  return {
    group,
    vorl: own.vorl,
    label: own.label,
    joinedAt: membership.joinedAt,
    roster,
    others: roster.filter((member) => member !== own).map(({ label }) => label),
  };
}
