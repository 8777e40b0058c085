/*
 * Offers suggested folders as chips, and below them either the desktop app's folder chooser or,
 * without that app, a field for a typed path. All of these end in the add function from the owner
 * and go through one useSubmit, so they share a busy state and a refusal.
 */
import { useState } from 'react';
import type { FoldersView } from '../../../api/views.ts';
import { Refusal } from '../../kit/actions/refusal.ts';
import { useSubmit } from '../../kit/actions/use-action.ts';
import { type DesktopFiles, desktopBridge } from '../../kit/device/desktop-app.ts';
import { Icon } from '../../kit/icon.tsx';
import { ButtonRow, ErrorRow, FieldRow, TallRow } from '../../kit/rows/rows.tsx';
import { examplePath } from './folder-paths.ts';

/** The ways to share another folder: a usual one, the desktop's chooser, or a typed path. */
export function AddFolder({ folders, suggestions, add }: FoldersView & { add(path: string): Promise<void> }) {
  const [typed, setTyped] = useState('');
  const { busy: adding, refusal, clearRefusal, run } = useSubmit();
  const desktop = desktopBridge();
  // Compares paths exactly, so a folder shared under another spelling of its path isn't filtered
  // out here.
  const unshared = suggestions.filter(({ path }) => !folders.some((folder) => folder.path === path));

  // The field is cleared only after add succeeds, so a refused path stays there to be corrected.
  const share = (path: string) => run(() => add(path.trim()).then(() => setTyped('')));
  const choose = (files: DesktopFiles) =>
    run(async () => {
      // A chooser that fails to open is turned into a Refusal with words for the user, instead of
      // its own error.
      const path = await files.pickFolder().catch(() => {
        throw new Refusal("Couldn't open the folder chooser. Try again.");
      });
      // No path means that nothing was picked, which ends quietly without an error.
      if (path) await add(path);
    });

  return (
    <>
      {unshared.length > 0 && (
        <TallRow title={folders.length > 0 ? 'Add another' : 'Start with one of these'}>
          <div className="chips">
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
        </TallRow>
      )}
      {desktop ? (
        <>
          <ButtonRow
            title={adding ? 'Adding…' : 'Add a folder…'}
            disabled={adding}
            onClick={() => choose(desktop)}
          />
          <ErrorRow>{refusal}</ErrorRow>
        </>
      ) : (
        <FieldRow
          title="Add a folder"
          value={typed}
          placeholder={examplePath(navigator.platform || navigator.userAgent)}
          onChange={({ target }) => {
            setTyped(target.value);
            // The refusal was about the earlier text, so it goes as soon as that is edited.
            clearRefusal();
          }}
          submit={adding ? 'Adding…' : 'Add'}
          ready={!adding && typed.trim() !== ''}
          onSubmit={() => share(typed)}
          refusal={refusal}
          hint="Type the folder's full path, on the computer where Kelvo is running."
        />
      )}
    </>
  );
}
