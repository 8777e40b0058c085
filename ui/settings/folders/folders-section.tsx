/*
 * Shows the folders shared with one vorl and lets the user add, remove or change access to them.
 * The loaded view is the single state: requests go to foldersApi, and change and show then write
 * the result into that view. Adding and removing wait for the answer before the list changes,
 * whereas a change of access shows at once and is put back on failure. AddFolder gets the same
 * view, so its suggestions follow the list.
 */
import type { FolderAccess, FolderGrant } from '../../../core/foundation/vocabulary/records.ts';
import { foldersApi } from '../../client/requests/folders.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { attempt } from '../../kit/actions/use-action.ts';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { RemovableRow } from '../../kit/rows/removable-row.tsx';
import { Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { LoadRow, useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import { AddFolder } from './add-folder.tsx';
import { shortenPath } from './folder-paths.ts';

const FOLDER_ACCESS_CHOICES = [
  { value: 'read', label: 'Read' },
  { value: 'readwrite', label: 'Read and write' },
] as const;

/** The folders of the computer that a vorl may look in, and what it may do there. */
export function FoldersSection({ vorl: { id: vorlId, name } }: SectionProps) {
  // What remains in load goes to the loading row, and its refresh is called again after adding and
  // removing.
  const { view, setView, isMissing, ...load } = useSectionLoad(() => foldersApi.list(vorlId));
  if (isMissing) return null;

  // Does nothing while no view is loaded, so an absent view is never replaced by a partial one.
  const change = (changed: (folders: FolderGrant[]) => FolderGrant[]) =>
    setView((shown) => shown && { ...shown, folders: changed(shown.folders) });
  // Swaps in a grant by its id and keeps its place in the list; an id that isn't there changes
  // nothing.
  const show = (grant: FolderGrant) =>
    change((folders) => folders.map((one) => (one.id === grant.id ? grant : one)));

  // New folders start with reading only; writing has to be chosen afterwards. A failed request
  // rejects to AddFolder, which shows the refusal.
  async function add(path: string): Promise<void> {
    const grant = await foldersApi.add(vorlId, { path, access: 'read' });
    // The answer may carry the id of a grant already listed, so that one is taken out first and
    // the folder doesn't appear twice.
    change((folders) => [...folders.filter(({ id }) => id !== grant.id), grant]);
    toast(`${grant.label} added`);
    // Only the core knows which of its suggestions is this folder under another path.
    load.refresh();
  }

  async function setAccess(grant: FolderGrant, access: FolderAccess): Promise<void> {
    // Pressing the current choice makes no request and shows no message.
    if (access === grant.access) return;
    // Moves the control before the answer comes; the grant from the answer then replaces this
    // guess.
    show({ ...grant, access });
    const told =
      access === 'readwrite'
        ? `${name} can now read and write in ${grant.label}`
        : `${name} can only read in ${grant.label} now`;
    const worked = await attempt(
      async () => show(await foldersApi.setAccess(vorlId, grant.id, access)),
      told,
    );
    // grant is still the value from before the change, so showing it again undoes the early
    // update.
    if (!worked) show(grant);
  }

  async function remove({ id, label }: FolderGrant): Promise<void> {
    // If this rejects, the lines below don't run and the folder stays in the list.
    await foldersApi.remove(vorlId, id);
    change((folders) => folders.filter((one) => one.id !== id));
    toast(`${label} removed. Your files weren't touched.`);
    load.refresh();
  }

  // Empty while loading too, which is why the "No folders yet" row also checks for a view.
  const folders = view?.folders ?? [];
  return (
    <Section
      title="Folders"
      lead={`Choose the folders ${name} can look in. It can't see anything else on your computer, and it always asks before it removes or replaces a file.`}
      note={
        folders.length > 0 &&
        `Read lets ${name} look at your files and send them to you. Read and write also lets it make and change files in that folder.`
      }
    >
      {!view && <LoadRow what="your folders" {...load} />}
      {view && folders.length === 0 && (
        <Row
          icon="lock"
          title="No folders yet"
          detail={`${name} can't see any files on your computer until you add a folder.`}
        />
      )}
      {folders.map((grant) => (
        <RemovableRow
          key={grant.id}
          wraps
          icon="folder"
          tint="blue"
          title={grant.label}
          detail={<span title={grant.path}>{shortenPath(grant.path)}</span>}
          question={{
            title: `Remove ${grant.label}?`,
            lead: `${name} won't be able to look in it any more. Your files stay where they are.`,
            confirm: 'Remove',
            onConfirm: () => remove(grant),
          }}
        >
          <Segmented
            label={`What ${name} can do in ${grant.label}`}
            value={grant.access}
            options={FOLDER_ACCESS_CHOICES}
            onChange={(access) => setAccess(grant, access)}
          />
        </RemovableRow>
      ))}
      {view && <AddFolder {...view} add={add} />}
    </Section>
  );
}
