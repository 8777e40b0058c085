// What a vorl has copied into its workspace after a yes. It is its owner's own, and they get it back just as it is.

import { fileInfo, fileName, isWithin, readBytes, realPath, resolvePath } from '#platform/files';
import { equalBytes } from '../../foundation/crypto.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { readCommandLine } from '../../foundation/vocabulary/cards/command-line.ts';
import { readShellScript } from '../../tools/policy/shell-script.ts';
import type { ToolName } from '../../tools/tool-names.ts';

/** How a file of the workspace goes out, and where it lies there, or in an archive */
export interface Leaving {
  name: string;
  path: string;
  bytes: Uint8Array;
}

export type IsOwners = (file: Leaving) => Promise<boolean>;

/** Tells whether a file is sign by sign one of those, and called like it. What lies in Kelvo's own folder may be a vorl's. */
export function ownersCopies(store: Store, vorlId: string, dataDir: string): IsOwners {
  const places = store
    .listApprovals(vorlId, 'approved')
    .filter(({ tool }) => tool === ('run_command' satisfies ToolName))
    .flatMap(({ summary }) => copiedBy(readCommandLine(summary)?.command ?? ''));
  return async ({ name, path, bytes }) => {
    const kelvos = (await realPath(dataDir)) ?? dataDir;
    const names = path.split('/');
    const isSame = async (place: string, written: string) => {
      const isCalledSo = fileName(written).normalize() === fileName(name).normalize();
      const file = isCalledSo && isWithin(written, place) && (await realPath(written));
      if (!file || isWithin(file, kelvos)) return false;
      const info = await fileInfo(file);
      return info?.kind === 'file' && info.bytes === bytes.length && equalBytes(await readBytes(file), bytes);
    };
    // It may be gone by now, or closed to Kelvo.
    for (const place of new Set(places))
      for (const written of [place, ...names.map((_, at) => resolvePath(place, ...names.slice(at)))])
        if (await isSame(place, written).catch(() => false)) return true;
    return false;
  };
}

/** Files and folders that a command brings along; of "/home/sam/Club/*.md" the folder */
const copiedBy = (command: string): string[] =>
  readShellScript(command).flatMap(({ words: [program = '', ...words] }) =>
    /^(?:cp|rsync)$/.test(program)
      ? words
          .slice(0, -1)
          .filter((word) => word.startsWith('/'))
          .map((word) => resolvePath(word.replace(/[^/]*[*?[{].*/, '')))
      : [],
  );
