// How a file looks wherever it stands: its kind as a tile, its name, and a line about it.

import { splitExtension } from '../../../core/foundation/text/file-names.ts';
import { fileKindInfo, formatBytes } from '../../client/messages/files.ts';
import { isPhone } from '../../kit/device/platform.ts';
import { Icon } from '../../kit/icon.tsx';
import './file-face.css';

interface NamedFile {
  name: string;
  type: string;
  bytes?: number | null;
}

/** ["2.4 MB", "PDF"] */
export function fileFacts({ name, type, bytes }: NamedFile): string[] {
  return [formatBytes(bytes), fileKindInfo(name, type).label].filter(Boolean);
}

export function FileTile({ name, type }: NamedFile) {
  const { icon, tone } = fileKindInfo(name, type);
  return (
    <span className="file-tile" style={{ color: `var(--${tone})` }}>
      <Icon name={icon} size={22} />
    </span>
  );
}

/** A long name is cut before its ending. */
export function FileFace({ file, title = file.name }: { file: NamedFile; title?: string }) {
  const { stem, ext } = splitExtension(file.name);
  return (
    <div className="file-face">
      <FileTile name={file.name} type={file.type} />
      <strong title={title}>
        <span>{stem}</span>
        {ext}
      </strong>
      <small>{fileFacts(file).join(' · ')}</small>
    </div>
  );
}

/** Stands in place of a file's actions on a device that doesn't have it. */
export function FileElsewhere() {
  return <small>{isPhone() ? 'On your computer' : 'Not on this computer'}</small>;
}

/** `main` for the one thing to do with a file. */
export function DownloadLink({ name, href, main }: { name: string; href: string; main?: boolean }) {
  return (
    <a
      className={`button is-small${main ? ' is-main' : ''}`}
      href={href}
      download={name}
      aria-label={`Download ${name}`}
    >
      Download
    </a>
  );
}
