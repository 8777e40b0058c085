import { useState } from 'react';
import type { SecretMeta } from '../../../api/views.ts';
import { secretsApi } from '../../client/requests/sign-ins.ts';
import { useAction } from '../../client/use-action.ts';
import { AddButton, NoteRow, Row, Section } from '../../kit/rows.tsx';
import { RemoveInPlace } from '../controls/remove-in-place.tsx';
import { LoadRow, useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import { SaveLoginDialog } from './save-login-dialog.tsx';

export function SavedLogins({ vorl }: SectionProps) {
  const { view: secrets, problem, refresh } = useSectionLoad(() => secretsApi.list(vorl.id), vorl.id);
  const { busy, run } = useAction();
  const [isAdding, setIsAdding] = useState(false);
  const [asked, setAsked] = useState<string | null>(null);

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
        <Row key={secret.id} icon="key" tint="orange" title={secret.name} detail={lineOf(secret)}>
          <RemoveInPlace
            label={`Delete ${secret.name}`}
            confirm="Delete"
            isAsked={asked === secret.id}
            onAsk={(isAsked) => setAsked(isAsked ? secret.id : null)}
            busy={busy}
            onRemove={() => run(() => secretsApi.remove(vorl.id, secret.id).finally(refresh))}
          />
        </Row>
      ))}
      {isAdding && <SaveLoginDialog vorlId={vorl.id} onSaved={refresh} onClose={() => setIsAdding(false)} />}
    </Section>
  );
}

function lineOf({ kind, username, origin }: SecretMeta): string {
  const known = [username, origin?.replace(/^https?:\/\//i, '')].filter(Boolean).join(' · ');
  return known || (kind === 'token' ? 'API key' : 'Login');
}
