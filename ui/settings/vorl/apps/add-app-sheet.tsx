/*
 * Lets the owner add an app in one of four ways: by link, command, pasted JSON or folder. One form
 * object holds the fields of all of them, and its `way` decides which inputs are shown, which must
 * be filled in and which are read on submit. Submitting turns the form into an `AppSource`, waits
 * for the request and hands the answered list to `onAdded`. If the conversion refuses the text or
 * the request fails, the submit rejects and `onAdded` isn't called.
 */
import { type ChangeEvent, useState } from 'react';
import type { AppView } from '../../../../api/views.ts';
import { whoElseAnswers } from '../../../../core/foundation/text/without-https.ts';
import type { Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import { appsApi } from '../../../client/requests/apps.ts';
import { secretsApi } from '../../../client/requests/sign-ins.ts';
import { useAnswer } from '../../../client/use-answer.ts';
import { Segmented } from '../../../kit/controls/segmented.tsx';
import { AS_TYPED } from '../../../kit/device/keyboard.ts';
import { FormSheet } from '../../../kit/sheets/form-sheet.tsx';
import { type AppForm, EMPTY_APP_FORM, isComplete, keyReference, sourceFromForm } from './app-form.ts';

/**
 * `as const` keeps each value a literal type. As plain strings they would not fit the form's
 * `way`, which allows just these four.
 */
const WAYS = [
  { value: 'link', label: 'Link' },
  { value: 'command', label: 'Command' },
  { value: 'json', label: 'JSON' },
  { value: 'folder', label: 'Folder' },
] as const;

/**
 * Only a placeholder. The field itself stays empty until something is typed, so the example alone
 * doesn't make the form complete.
 */
const EXAMPLE_JSON = `{
  "mcpServers": {
    "notes": { "command": "npx", "args": ["-y", "notes-mcp"] }
  }
}`;

interface AddAppSheetProps {
  vorl: Vorl;
  /**
   * Gets the list of apps that the request answers with, not just the one that was added.
   */
  onAdded(apps: AppView[]): void;
  onClose(): void;
}

export function AddAppSheet({ vorl, onAdded, onClose }: AddAppSheetProps) {
  // The shared empty form is only a starting value. Each edit puts a new object in its place, so
  // `EMPTY_APP_FORM` itself is never changed from here.
  const [form, setForm] = useState(EMPTY_APP_FORM);
  // Asked for as soon as the sheet is there, whichever way is chosen, though only the link way
  // uses the answer.
  const { answer: secrets } = useAnswer(() => secretsApi.list(vorl.id), vorl.id);
  // Other kinds of secret are left out, because the chosen one ends up in a Bearer header. Until
  // the answer arrives the list counts as empty, and "No key needed" is the only choice. The
  // options carry the name of a key rather than its id, since the form builds its reference from
  // the name.
  const keys = (secrets ?? []).filter(({ kind }) => kind === 'token');
  const { way } = form;
  // Ties an input to the form field of the same name: `field('url')` gives the current text and a
  // handler that copies the form with only `url` replaced. Text typed under another way therefore
  // survives while its input is hidden.
  const field = (name: keyof AppForm) => ({
    value: form[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement>) =>
      setForm({ ...form, [name]: target.value }),
  });

  return (
    <FormSheet
      title="Add an app"
      lead={`Apps give ${vorl.name} new abilities in its projects. Any MCP server works, and so do Codex and Claude plugins. Whoever made an app can learn what ${vorl.name} knows, so add only those that you trust.`}
      submit="Add app"
      submitting="Connecting…"
      ready={isComplete(form)}
      onSubmit={async () => onAdded(await appsApi.add(vorl.id, sourceFromForm(form)))}
      onClose={onClose}
    >
      <Segmented
        label="How to add it"
        value={way}
        options={WAYS}
        onChange={(way) => setForm({ ...form, way })}
      />
      {(way === 'link' || way === 'command') && (
        <label className="field">
          Name
          <input
            {...field('name')}
            autoComplete="off"
            maxLength={40}
            placeholder={way === 'link' ? 'Linear' : 'GitHub'}
          />
        </label>
      )}
      {way === 'link' && (
        <>
          <label className="field">
            Server address
            <input
              {...field('url')}
              {...AS_TYPED}
              inputMode="url"
              placeholder="https://mcp.example.com/mcp"
            />
            <small>{whoElseAnswers(form.url)}</small>
          </label>
          <label className="field">
            Sign in with
            <select {...field('key')}>
              <option value="">No key needed</option>
              {keys.map(({ id, name }) => (
                <option key={id} value={name}>
                  Saved key: {name}
                </option>
              ))}
            </select>
            {keys.length === 0 && (
              <small>Need a key? Save it under Settings → Saved logins & keys first.</small>
            )}
          </label>
        </>
      )}
      {way === 'command' && (
        <>
          <label className="field app-code">
            Command
            <input {...field('command')} {...AS_TYPED} placeholder="github-mcp-server stdio" />
          </label>
          <label className="field app-code">
            Settings (one per line)
            <textarea
              {...field('env')}
              {...AS_TYPED}
              rows={3}
              placeholder={`GITHUB_TOKEN=${keyReference('GitHub token')}`}
            />
            <small>
              Refer to saved keys as <code>{keyReference('Name')}</code>. The app gets the value; {vorl.name}{' '}
              never sees it.
            </small>
          </label>
        </>
      )}
      {way === 'json' && (
        <label className="field app-code">
          Paste settings from Claude, Cursor or an .mcp.json file
          <textarea {...field('json')} {...AS_TYPED} rows={8} placeholder={EXAMPLE_JSON} />
        </label>
      )}
      {way === 'folder' && (
        <label className="field app-code">
          Plugin or skill folder on the Kelvo server
          <input {...field('folder')} {...AS_TYPED} placeholder="/home/you/plugins/my-plugin" />
          <small>
            Works with Codex (.codex-plugin), Claude (.claude-plugin) and Agent Plugins, and with plain skill
            folders (SKILL.md).
          </small>
        </label>
      )}
    </FormSheet>
  );
}
