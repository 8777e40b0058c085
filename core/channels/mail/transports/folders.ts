/*
 * Matches folders to roles such as inbox or trash, and finds the folder that a role, a path or
 * somebody's own words point to. `roleOf` settles a folder's role from its flag or name, and the
 * lookups go by that stored `role`. Typed words pass through the same `ROLE_WORDS` table, so “bin”
 * can reach a folder called Trash. `folderByRole` may come back empty, whereas `pickFolder` and
 * `destinationOf` throw a `missing` problem.
 */
import { type FolderRole, type MailFolder, MailProblem, type MoveTarget } from '../transport.ts';

/**
 * Keep these words in lower case: they are compared with text that `plain` has lowered.
 */
const ROLE_WORDS: [FolderRole, string[]][] = [
  ['inbox', ['inbox']],
  ['sent', ['sent', 'sent mail', 'sent items', 'sent messages', 'outbox']],
  ['drafts', ['drafts', 'draft']],
  ['trash', ['trash', 'bin', 'deleted', 'deleted items', 'deleted messages', 'rubbish']],
  ['junk', ['junk', 'spam', 'junk email', 'junk e-mail', 'junk-e-mail', 'bulk mail', 'spamverdacht']],
  ['junk', ['courrier indésirable', 'correo no deseado', 'posta indesiderata', 'lixo eletrónico']],
  ['archive', ['archive', 'archives']],
  ['all', ['all mail', 'all']],
];

const plain = (text: string) => text.trim().toLowerCase();
const roleCalled = (word: string) => ROLE_WORDS.find(([, words]) => words.includes(word))?.[0];

/** What a folder is for: by the server's flag, such as \Sent, else by its name. */
export function roleOf(path: string, specialUse = ''): FolderRole | null {
  const flagged = ROLE_WORDS.find(([role]) => `\\${role}` === specialUse.toLowerCase());
  if (flagged) return flagged[0];
  const role = roleCalled(plain(path.split(/[/.\\]/).at(-1) ?? ''));
  // “All” counts only inside a path with a slash: “Mail/All” becomes `all`, a top-level “All” gets
  // no role.
  return role && (role !== 'all' || path.includes('/')) ? role : null;
}

export function folderByRole(folders: MailFolder[], role: FolderRole): MailFolder | undefined {
  const folder = folders.find((one) => one.role === role);
  // The second call asks for `all`, so it can't recurse again.
  return folder ?? (role === 'archive' ? folderByRole(folders, 'all') : undefined);
}

/** The folder that somebody means; the inbox when they name none. */
export function pickFolder(folders: MailFolder[], wanted = ''): MailFolder {
  const word = plain(wanted) || 'inbox';
  const role = roleCalled(word);
  // Exact matches go first, so a folder really called “Bin” wins over the trash role. Part of a
  // name is the last resort.
  const folder =
    folders.find(({ path }) => plain(path) === word) ??
    folders.find(({ name }) => plain(name) === word) ??
    (role && folderByRole(folders, role)) ??
    folders.find(({ name }) => plain(wanted) && plain(name).includes(word));
  if (folder) return folder;

  if (!plain(wanted)) throw new MailProblem("I couldn't find the inbox on that account.", 'missing');
  const names =
    folders
      .slice(0, 20)
      .map(({ name }) => name)
      .join(', ') || '(none I can see)';
  throw new MailProblem(`There's no folder called “${wanted}”. The folders are: ${names}.`, 'missing');
}

export function destinationOf(folders: MailFolder[], target: MoveTarget): MailFolder {
  const folder =
    'role' in target ? folderByRole(folders, target.role) : folders.find(({ path }) => path === target.path);
  if (folder) return folder;
  if ('path' in target) throw noSuchFolder(target.path);
  const name = target.role === 'trash' ? 'Trash' : 'Archive';
  throw new MailProblem(`This mailbox has no ${name} folder, so I can't do that.`, 'missing');
}

export function noSuchFolder(path: string): MailProblem {
  return new MailProblem(`There's no folder called “${path}”.`, 'missing');
}
