/*
 * Draws the settings row that leads to the family page, with one line on who looks after whom.
 * Whether this device is looked after comes from the limits store, while the children's names come
 * from the family view that is asked for here.
 */
import { nameList } from '../../../core/foundation/vocabulary/group-names.ts';
import { familyApi } from '../../client/requests/family.ts';
import { guardianOf, useLimits } from '../../client/stores/limits-store.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { LinkRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';

/** The way from the settings to the family, with who looks after whom. */
export function FamilyRow() {
  const limits = useLimits();
  const { answer: view } = useAnswer(familyApi.view, limits.managed);
  const children = view?.links.filter(({ role }) => role === 'guardian') ?? [];

  function line(): string {
    // Being looked after goes before looking after others. Until the view has arrived `children`
    // is empty, so the general line shows.
    if (limits.managed) return `${guardianOf(limits)} looks after your Vorls.`;
    if (children.length > 0) return `You look after ${nameList(children.map(({ peerName }) => peerName))}.`;
    return "Look after a child's Vorls, or join your parent's family.";
  }

  return (
    <Section title="Family">
      <LinkRow icon="family" tint="teal" href="#/family" title="Family" detail={line()} />
    </Section>
  );
}
