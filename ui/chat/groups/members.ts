import { type GroupLabel, groupLabels } from '../../../core/foundation/vocabulary/group-names.ts';
import type { Group, Vorl } from '../../../core/foundation/vocabulary/records.ts';

export interface Member extends GroupLabel {
  vorl: Vorl;
}

/** The members of a group in their order, each with what it is called there. */
export function membersOf(group: Group, vorls: Vorl[]): Member[] {
  const members = group.members.flatMap(({ vorlId }) => vorls.find(({ id }) => id === vorlId) ?? []);
  return groupLabels(members).map((label, place) => ({ ...label, vorl: members[place] as Vorl }));
}
