/*
 * Shows a button that opens the sheet for a new group and, once the group is made, goes to its
 * chat. The sheet is mounted only while open, so each opening begins with fresh component state.
 */
import { Suspense, useState } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { Icon } from '../../kit/icon.tsx';
import { groupHref } from '../../kit/pages/routes.ts';
import { NewGroupSheet } from '../lazy-screens.ts';

/** Begins a group and opens it. */
export function NewGroupButton({ vorls }: { vorls: Vorl[] }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label="New group"
        title="New group"
        onClick={() => setIsOpen(true)}
      >
        <Icon name="people" />
      </button>
      {isOpen && (
        <Suspense>
          <NewGroupSheet
            vorls={vorls}
            onClose={() => setIsOpen(false)}
            onCreated={({ group }) => {
              // Changing the hash doesn't touch isOpen, so without this the sheet would stay up
              // for as long as the button is mounted.
              setIsOpen(false);
              window.location.hash = groupHref(group.id);
            }}
          />
        </Suspense>
      )}
    </>
  );
}
