/*
 * Lists the files carried by a chat message, each with the actions that fit the device it is seen
 * on. The block reads the files from the message and asks one hook which of their paths are here;
 * each row turns that answer into buttons, a download link or a note that the file is elsewhere.
 * Opening a file first asks the server for its absolute path, then hands that path to the desktop
 * app.
 */
import { collapseSpaces, firstChars } from '../../../core/foundation/text/text.ts';
import { readFiles, type SharedFile } from '../../../core/foundation/vocabulary/message-data.ts';
import { fileActions, fileOpenError } from '../../client/messages/files.ts';
import { folderFileUrl, foldersApi } from '../../client/requests/folders.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { useBusy } from '../../kit/actions/use-busy.ts';
import { desktopBridge } from '../../kit/device/desktop-app.ts';
import { inOrder } from '../../markdown/in-order.tsx';
import { CardsHeading } from '../cards/cards-heading.tsx';
import type { MessageProps } from '../chat.ts';
import { DownloadLink, FileElsewhere, FileFace } from './file-face.tsx';
import { useFilesHere } from './use-files-here.ts';

/** Files of the owner's shared folders that a vorl made or found. */
export function FolderFilesBlock({ message }: MessageProps<'file'>) {
  const files = readFiles(message);
  const isHere = useFilesHere(
    message,
    files.map(({ path }) => path),
  );
  return (
    <>
      <CardsHeading message={message} heading={message.text} />
      {files.length > 0 && (
        <div className="attachments">
          <ul className="file-rows" aria-label={files.length === 1 ? 'File' : 'Files'}>
            {inOrder(files, (file) => (
              <FolderFileRow vorlId={message.vorlId} file={file} isHere={isHere(file.path)} />
            ))}
          </ul>
        </div>
      )}
    </>
  );
}

function FolderFileRow({ vorlId, file, isHere }: { vorlId: string; file: SharedFile; isHere: boolean }) {
  const { name, path } = file;
  const [busy, setBusy] = useBusy();
  const desktop = desktopBridge();
  // The last argument is true when the file is missing here. An empty result makes the row show
  // FileElsewhere, and whichever action comes first gets the main style.
  const actions = fileActions(name, desktop !== null, !isHere);

  // Trouble arrives in two ways: a rejected call lands in the catch, while the desktop app returns
  // its problem as a value. Both end as a toast.
  async function act(action: 'open' | 'show'): Promise<void> {
    if (!desktop) return;
    setBusy(true);
    try {
      const { absolute } = await foldersApi.fileInfo(vorlId, path);
      const problem = await (action === 'open' ? desktop.openPath(absolute) : desktop.showInFolder(absolute));
      if (problem) toast(shortProblem(problem));
    } catch (error) {
      toast(fileOpenError(error));
    }
    // Reached after success and failure alike, since the catch swallows the error; without it the
    // row's buttons would stay disabled.
    setBusy(false);
  }

  return (
    <li>
      <FileFace file={file} title={path} />
      <div className="file-actions">
        {actions.length === 0 && <FileElsewhere />}
        {actions.map((action, at) =>
          action === 'download' ? (
            <DownloadLink key={action} name={name} href={folderFileUrl(vorlId, path)} main={at === 0} />
          ) : (
            <button
              key={action}
              type="button"
              className={`button is-small${at === 0 ? ' is-main' : ''}`}
              aria-label={action === 'open' ? `Open ${name}` : `Show in folder: ${name}`}
              disabled={busy}
              onClick={() => act(action)}
            >
              {action === 'open' ? 'Open' : 'Show in folder'}
            </button>
          ),
        )}
      </div>
    </li>
  );
}

function shortProblem(problem: string): string {
  const text = collapseSpaces(problem);
  // A text of 140 characters passes whole, while one of 141 is cut to its first 137 plus an
  // ellipsis. The fallback serves a problem made of nothing but spaces.
  return text.length > 140 ? `${firstChars(text, 137).trimEnd()}…` : text || "Couldn't open that file.";
}
