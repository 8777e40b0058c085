/*
 * Collects a website login or an API key in a form and stores it for one vorl. While the owner
 * types a name, it is compared with the saved ones and looked for in the settings of the vorl's
 * apps, so the form can give notice before anything is sent. One object holds what is typed in all
 * the fields, and `field` ties an input to its part of it.
 */
import { type ChangeEvent, useState } from 'react';
import { appsApi } from '../../client/requests/apps.ts';
import { secretsApi } from '../../client/requests/sign-ins.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { AS_TYPED } from '../../kit/device/keyboard.ts';
import { FormSheet } from '../../kit/sheets/form-sheet.tsx';
import { keyReference } from '../vorl/apps/app-form.ts';
import { EXAMPLE_SITE, originOf } from './site-address.ts';

/**
 * `as const` keeps the values as the literals 'login' and 'token', the two that `kind` accepts,
 * and not as any string.
 */
const KINDS = [
  { value: 'login', label: 'Website login' },
  { value: 'token', label: 'API key' },
] as const;

interface SaveLoginDialogProps {
  vorlId: string;
  /** Those that there are. One of the same name is replaced. */
  saved: { name: string }[];
  onSaved(): void;
  onClose(): void;
}

export function SaveLoginDialog({ vorlId, saved, onSaved, onClose }: SaveLoginDialogProps) {
  const [kind, setKind] = useState<'login' | 'token'>('login');
  const [typed, setTyped] = useState({ name: '', website: '', username: '', value: '' });
  const isLogin = kind === 'login';
  const name = typed.name.trim();
  const isTaken = saved.some((one) => one.name === name);
  // Also one whose key was deleted asks for it by that name.
  const { answer: apps } = useAnswer(() => appsApi.list(vorlId), vorlId);
  // Searches the servers as JSON text, so the reference is found in whichever setting it stands. A
  // match gives the app's title and the rest give an empty array, which `flatMap` leaves out.
  // Nothing is searched while the name is blank, and until the apps have loaded there are none to
  // list.
  const users = (apps ?? []).flatMap(({ title, servers }) =>
    name && JSON.stringify(servers).includes(keyReference(name)) ? title : [],
  );
  const field = (key: keyof typeof typed) => ({
    value: typed[key],
    // The setter replaces the whole object and doesn't merge, so the other fields are copied
    // along.
    onChange: (event: ChangeEvent<HTMLInputElement>) => setTyped({ ...typed, [key]: event.target.value }),
  });

  async function save(): Promise<void> {
    const { name, website, value } = typed;
    // A username typed before switching to "API key" is still in `typed`, but a key is sent with
    // null. So is a login whose username is blank.
    const username = (isLogin && typed.username.trim()) || null;
    // When this fails, the error leaves `save` before the toast and `onSaved`, so the parent
    // doesn't reload for nothing.
    await secretsApi.add(vorlId, { name, kind, value, username, origin: originOf(website) });
    toast('Saved securely');
    onSaved();
  }

  return (
    <FormSheet
      title="Save a login"
      lead="Stored encrypted. Your vorl can use it on the right site without ever seeing it, and it's never shown again."
      submit={isTaken ? 'Replace' : 'Save'}
      ready={typed.name.trim() !== '' && typed.value !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Segmented label="Type" options={KINDS} value={kind} onChange={(chosen) => setKind(chosen)} />
      <label className="field">
        Name
        <input
          {...field('name')}
          required
          maxLength={64}
          placeholder={isLogin ? 'Airline account' : 'GitHub token'}
        />
        {isTaken && <small>You have one of this name, which this replaces.</small>}
        {users.length > 0 && (
          <small>{users.join(', ')} will get this from now on. For anything else, take another name.</small>
        )}
      </label>
      <label className="field">
        Website
        <input {...field('website')} {...AS_TYPED} inputMode="url" placeholder={EXAMPLE_SITE} />
      </label>
      {isLogin && (
        <label className="field">
          Username or email
          <input {...field('username')} {...AS_TYPED} maxLength={256} />
        </label>
      )}
      <label className="field">
        {isLogin ? 'Password' : 'Key'}
        <input {...field('value')} required type="password" autoComplete="new-password" />
      </label>
    </FormSheet>
  );
}
