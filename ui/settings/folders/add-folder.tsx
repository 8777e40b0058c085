import { type SubmitEvent, useId, useState } from 'react';
import type { FoldersView } from '../../../api/routes/shared-folders.ts';
import { errorText } from '../../client/request.ts';
import { type DesktopFiles, desktopBridge } from '../../kit/device/desktop-app.ts';
import { Icon } from '../../kit/icon.tsx';
import { ButtonRow, TallRow } from '../../kit/rows.tsx';
import { examplePath } from './folder-paths.ts';

/** The ways to share another folder: a usual one, the desktop's chooser, or a typed path. */
export function AddFolder({ folders, suggestions, add }: FoldersView & { add(path: string): Promise<void> }) {
  const [typed, setTyped] = useState('');
  const [adding, setAdding] = useState(false);
  const [refusal, setRefusal] = useState<string | null>(null);
  const fieldId = useId();
  const desktop = desktopBridge();
  const unshared = suggestions.filter(({ path }) => !folders.some((folder) => folder.path === path));

  async function share(path: string): Promise<void> {
    if (!path.trim() || adding) return;
    setAdding(true);
    setRefusal(null);
    try {
      await add(path.trim());
      setTyped('');
    } catch (error) {
      setRefusal(errorText(error));
    }
    setAdding(false);
  }

  function choose(files: DesktopFiles): void {
    setRefusal(null);
    files.pickFolder().then(
      (path) => share(path ?? ''),
      () => setRefusal("Couldn't open the folder chooser. Try again."),
    );
  }

  function submit(event: SubmitEvent): void {
    event.preventDefault();
    void share(typed);
  }

  const refusalLine = refusal && (
    <p className="error" role="alert">
      {refusal}
    </p>
  );
  return (
    <>
      {unshared.length > 0 && (
        <div className="row is-tall">
          {folders.length > 0 ? 'Add another' : 'Start with one of these'}
          <div className="usual-folders">
            {unshared.map(({ label, path }) => (
              <button
                key={path}
                type="button"
                className="chip"
                title={path}
                disabled={adding}
                onClick={() => share(path)}
              >
                <Icon name="plus" size={14} /> {label}
              </button>
            ))}
          </div>
        </div>
      )}
      {desktop ? (
        <>
          <ButtonRow
            title={adding ? 'Adding…' : 'Add a folder…'}
            disabled={adding}
            onClick={() => choose(desktop)}
          />
          {refusal && <div className="row">{refusalLine}</div>}
        </>
      ) : (
        <TallRow title="Add a folder" fieldId={fieldId}>
          <form className="folder-path" onSubmit={submit}>
            <input
              id={fieldId}
              value={typed}
              placeholder={examplePath(navigator.platform || navigator.userAgent)}
              autoComplete="off"
              autoCapitalize="off"
              spellCheck={false}
              onChange={({ target }) => {
                setTyped(target.value);
                setRefusal(null);
              }}
            />
            <button type="submit" className="button is-main" disabled={adding || !typed.trim()}>
              {adding ? 'Adding…' : 'Add'}
            </button>
          </form>
          {refusalLine}
          <small className="folder-hint">
            Type the folder's full path, on the computer where Kelvo is running.
          </small>
        </TallRow>
      )}
    </>
  );
}
