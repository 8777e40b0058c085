/*
 * Collects a name and a choice of vorls, then asks for a new group. The picked ids are the state;
 * the vorls behind them are looked up on each render and decide the suggested name, whether there
 * are enough and which boxes are locked. Submitting sends the name and ids, and the answer goes to
 * the caller through onCreated.
 */
import { type FormEvent, useId, useState } from 'react';
import type { GroupSummary } from '../../../api/views.ts';
import {
  groupLabels,
  groupTitle,
  MAX_GROUP_MEMBERS,
  MIN_GROUP_MEMBERS,
} from '../../../core/foundation/vocabulary/group-names.ts';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { groupsApi } from '../../client/requests/groups.ts';
import { useAction } from '../../kit/actions/use-action.ts';
import { Sheet } from '../../kit/sheets/sheet.tsx';
import { useSteady } from '../../kit/use-steady.ts';
import { FaceAndName } from './face-and-name.tsx';

interface NewGroupSheetProps {
  vorls: Vorl[];
  onClose(): void;
  onCreated(group: GroupSummary): void;
}

/** Begins a chat with several vorls at once. */
export function NewGroupSheet({ onClose, onCreated, ...props }: NewGroupSheetProps) {
  const vorls = useSteady(props.vorls);
  // Ties the button to the form by id, as it is handed to the sheet as its action and stands
  // outside the form element.
  const form = useId();
  const [name, setName] = useState('');
  const [pickedIds, setPickedIds] = useState<string[]>([]);
  const { busy, run } = useAction();
  // Kept in the order of picking, which is also the order sent. An id whose vorl is no longer in
  // the list drops out, so the limits count vorls that can still join.
  const picked = pickedIds.flatMap((id) => vorls.find((vorl) => vorl.id === id) ?? []);
  const isEnough = picked.length >= MIN_GROUP_MEMBERS;

  function toggle(id: string): void {
    setPickedIds((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]));
  }

  async function create(event: FormEvent): Promise<void> {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault();
    // The condition that disables the button is checked here as well, so no submit gets through
    // with too few picked or while a request is running.
    if (!isEnough || busy) return;
    const vorlIds = picked.map(({ id }) => id);
    // onCreated is chained inside the action, so it runs after a successful answer and is skipped
    // when the request fails.
    await run(() => groupsApi.create(name.trim(), vorlIds).then(onCreated));
  }

  return (
    <Sheet
      title="New group"
      onClose={onClose}
      action={
        <button type="submit" form={form} className="button is-main is-small" disabled={!isEnough || busy}>
          Create
        </button>
      }
    >
      <form id={form} onSubmit={create}>
        <label className="field">
          Name (optional)
          <input
            value={name}
            maxLength={60}
            placeholder={picked.length > 0 ? groupTitle('', groupLabels(picked)) : 'Name this group'}
            onChange={(event) => setName(event.target.value)}
          />
        </label>
        <h3 className="group-title">
          Pick {MIN_GROUP_MEMBERS} to {MAX_GROUP_MEMBERS} vorls
        </h3>
        <ul className="group" aria-label="Vorls">
          {vorls.map((vorl) => {
            // At the maximum just the unpicked boxes are locked; a picked one can still be cleared
            // to make room for another.
            const isPicked = pickedIds.includes(vorl.id);
            return (
              <li key={vorl.id}>
                <label className="row">
                  <FaceAndName vorl={vorl} />
                  <input
                    type="checkbox"
                    checked={isPicked}
                    disabled={!isPicked && picked.length >= MAX_GROUP_MEMBERS}
                    onChange={() => toggle(vorl.id)}
                  />
                </label>
              </li>
            );
          })}
        </ul>
      </form>
      <p className="group-note">
        {isEnough
          ? `${picked.length} picked. They all hear what you say here: use @ to ask one in particular.`
          : `Pick at least ${MIN_GROUP_MEMBERS}.`}{' '}
        Each vorl sees only what's said in the group, never your private chats with the others.
      </p>
    </Sheet>
  );
}
