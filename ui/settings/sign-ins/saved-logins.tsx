/*
 * Lists the logins and keys saved for a vorl, and lets the owner add or delete them. Saving one
 * asks for the whole list again through `refresh`, while deleting takes the row out of the list
 * already on screen. No list yet and an empty list are different things here: the first shows the
 * loading row or its error, the second a hint.
 */
import { useState } from 'react';
import type { SecretMeta } from '../../../api/views.ts';
import { secretsApi } from '../../client/requests/sign-ins.ts';
import { RemovableRow } from '../../kit/rows/removable-row.tsx';
import { NoteRow } from '../../kit/rows/rows.tsx';
import { AddButton, Section } from '../../kit/rows/section.tsx';
import { LoadRow, useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import { SaveLoginDialog } from './save-login-dialog.tsx';

export function SavedLogins({ vorl }: SectionProps) {
  const {
    view: secrets,
    setView,
    problem,
    refresh,
  } = useSectionLoad(() => secretsApi.list(vorl.id), vorl.id);
  const [isAdding, setIsAdding] = useState(false);

  async function remove({ id }: SecretMeta): Promise<void> {
    // The row goes only after this has succeeded; on a failure the list stays as it was.
    await secretsApi.remove(vorl.id, id);
    // Filters the list as it is by then, and leaves null as null when there is none.
    setView((shown) => shown?.filter((secret) => secret.id !== id) ?? null);
  }

  return (
    <Section
      title="Saved logins & keys"
      action={<AddButton label="Add a login or key" onClick={() => setIsAdding(true)} />}
    >
      {secrets?.length === 0 && (
        <NoteRow>Save logins so {vorl.name} can sign in for you without ever seeing your password.</NoteRow>
      )}
      {!secrets && <LoadRow what="the saved logins" problem={problem} refresh={refresh} />}
      {secrets?.map((secret) => (
        <RemovableRow
          key={secret.id}
          icon="key"
          tint="orange"
          title={secret.name}
          detail={lineOf(secret)}
          question={{ title: `Delete ${secret.name}?`, confirm: 'Delete', onConfirm: () => remove(secret) }}
        />
      ))}
      {isAdding && (
        <SaveLoginDialog
          vorlId={vorl.id}
          saved={secrets ?? []}
          onSaved={refresh}
          onClose={() => setIsAdding(false)}
        />
      )}
    </Section>
  );
}

function lineOf({ kind, username, origin }: SecretMeta): string {
  // A username `sam` without an origin gives just `sam`; with both, the origin follows after a
  // dot, without its scheme.
  const known = [username, origin?.replace(/^https?:\/\//i, '')].filter(Boolean).join(' · ');
  // With neither known, the kind stands in, so the row is never without a detail.
  return known || (kind === 'token' ? 'API key' : 'Login');
}
