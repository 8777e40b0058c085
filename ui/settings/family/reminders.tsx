/*
 * Lists one child's reminders and lets the guardian add, change, pause or delete them. Each
 * request brings back the whole link, which goes up to the owner, so the list is redrawn from
 * props and no copy is kept here. Switches go through the shared change queue, while deletions and
 * the sheet call onSaved directly.
 */
import { useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import type { FamilyReminder } from '../../../core/devices/family/relay/messages.ts';
import { familyApi } from '../../client/requests/family.ts';
import { Switch } from '../../kit/controls/switch.tsx';
import { RemovableRow } from '../../kit/rows/removable-row.tsx';
import { AddButton, Section } from '../../kit/rows/section.tsx';
import { ReminderSheet } from './reminder-sheet.tsx';
import { linkTimeZone, reminderNote, reminderWhen } from './texts.ts';
import type { LinkChanges } from './use-link-changes.ts';

interface RemindersProps {
  link: FamilyLink;
  /**
   * Runs the switches' requests one after the other; busy disables every switch meanwhile.
   */
  changes: LinkChanges;
  onSaved(link: FamilyLink): void;
}

/** A guardian's reminders for one child. */
export function Reminders({ link, changes: { busy, change }, onSaved }: RemindersProps) {
  // Three states: null is closed, an empty object opens the sheet for a new reminder, and one with
  // a reminder opens it for changing. The object is spread into the sheet's props.
  const [editing, setEditing] = useState<{ reminder?: FamilyReminder } | null>(null);
  const { id: linkId, peerName: child, policy, reminders } = link;
  const whatTheyAre = `A reminder shows up in ${child}'s chat from one of their vorls, as “Reminder from ${policy?.guardianName}”, with a button to tick it off.`;

  return (
    <>
      <Section
        title="Reminders"
        action={<AddButton onClick={() => setEditing({})} />}
        note={reminders.length === 0 && whatTheyAre}
      >
        {reminders.map((reminder) => {
          // This status decides the switch: 'active' is on, 'paused' is off, and a 'done' reminder
          // has none.
          const { id, text, status } = reminder;
          return (
            <RemovableRow
              key={id}
              title={text}
              detail={
                <>
                  {reminderWhen(reminder, linkTimeZone(link))}
                  <br />
                  {reminderNote(link, reminder)}
                </>
              }
              onOpen={() => setEditing({ reminder })}
              question={{
                title: `Delete “${text}”?`,
                confirm: 'Delete',
                // The row disappears once the returned link reaches the parent; if the request
                // fails, onSaved isn't called and the row stays.
                onConfirm: async () => onSaved(await familyApi.removeReminder(linkId, id)),
              }}
            >
              {status !== 'done' && (
                <Switch
                  label={`${text}: on`}
                  checked={status === 'active'}
                  disabled={busy}
                  onChange={(on) =>
                    change(() => familyApi.updateReminder(linkId, id, { status: on ? 'active' : 'paused' }))
                  }
                />
              )}
            </RemovableRow>
          );
        })}
      </Section>
      {editing && (
        <ReminderSheet link={link} {...editing} onSaved={onSaved} onClose={() => setEditing(null)} />
      )}
    </>
  );
}
