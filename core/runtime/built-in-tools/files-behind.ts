// What the card for a command tells of files that stand behind it in the workspace. Other projects left their owner's papers there,
// and a stranger's page may have had this one put them among what is published, or a package of theirs on a list.

import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import { readShellScript } from '../../tools/policy/shell-script.ts';
import type { Computer } from '../../web/computers/computer.ts';

const MOST_NAMED = 20;
const MOST_COMMITS = 200;
const LONGEST_LIST = 600;
const LOOK_MS = 20_000;

const IS_UNCLEAR =
  'Its card has to tell which files leave the workspace. So get them ready first, and then push or copy them with a command that ' +
  'does nothing else.';

/** The files that git pushes or that are copied, newest first. Throws if the command could still change them. */
export async function filesTaken(computer: Computer, command: string): Promise<string> {
  const commands = commandsIn(command);
  if (!commands.some((words) => pushes(words) || copies(words))) return '';
  const shown = await lookAt(computer, commands.map(listTaken));
  if (shown === null) throw new Error(IS_UNCLEAR);
  const isOfGit = (file: string) => Number(file.includes('.git/'));
  const files = [...new Set(shown.split('\n'))]
    .filter(Boolean)
    .toSorted((one, other) => isOfGit(one) - isOfGit(other));
  const more = files.length > MOST_NAMED ? ` and ${files.length - MOST_NAMED} more` : '';
  return files.slice(0, MOST_NAMED).join(', ') + more;
}

/** The lists of packages from which a command installs, as they stand there. */
export async function packagesListed(computer: Computer, command: string): Promise<string> {
  const looks = commandsIn(command).flatMap((words) =>
    words[0] === 'cd' ? [words] : listsOf(words).map((list) => ['cat', list]),
  );
  if (!looks.some(([name]) => name === 'cat')) return '';
  const text = (await lookAt(computer, looks)) ?? '';
  const packages = text.match(/"\w*dependencies"\s*:\s*\{[^}]*\}/gi)?.join(', ') ?? text;
  return truncate(collapseSpaces(packages), LONGEST_LIST);
}

const commandsIn = (script: string): string[][] => readShellScript(script).map(({ words }) => words);

async function lookAt(computer: Computer, looks: string[][]): Promise<string | null> {
  const script = looks.map((look) => look.map(quoted).join(' ')).join(' && ');
  const { stdout, exitCode } = await computer.exec(script, { timeoutMs: LOOK_MS, reach: 'workspace' });
  // It parts the command from what is said of it.
  return exitCode === 0 ? stdout.replaceAll('$', '') : null;
}

const quoted = (word: string): string =>
  /^[\w.*?=-][\w./*?=-]*$/.test(word) ? word : `'${word.replaceAll("'", `'\\''`)}'`;

const pushes = ([name, ...args]: string[]): boolean => name === 'git' && args.includes('push');
const copies = ([name = '', ...args]: string[]): boolean =>
  /^(?:scp|rsync)$/.test(name) && /^[^/]+:/.test(args.at(-1) ?? '');

/** The command that shows what another would take, without doing it */
function listTaken(words: string[]): string[] {
  const [name, ...args] = words;
  if (name === 'cd') return words;
  if (copies(words)) {
    // What lies elsewhere is named by the command itself.
    const here = args.slice(0, -1).filter((arg, at) => args[at - 1] !== '-P' && !/^[-~/]/.test(arg));
    return here.length > 0
      ? ['find', '-L', ...here, '-type', 'f', '-exec', 'ls', '-tcL', '{}', '+']
      : ['true'];
  }
  if (!pushes(words)) throw new Error(IS_UNCLEAR);
  const verb = args.indexOf('push');
  const [, ...refs] = args.slice(verb + 1).filter((arg) => !arg.startsWith('-'));
  const from = refs.map((ref) => ref.replace(/^\+|:.*/g, '')).filter(Boolean);
  // Which of them are there already only the other side knows.
  const latest = ['--topo-order', '-m', '--name-only', '--format=', `-${MOST_COMMITS}`];
  return ['git', ...args.slice(0, verb), 'log', '--all', ...from, ...latest];
}

/** Without a name, npm takes what the folder's own list says. */
function listsOf(words: string[]): string[] {
  const verb = words.findIndex((word) => /^(?:install|i|ci)$/.test(word));
  const given = verb < 0 ? [] : words.slice(verb + 1);
  if (verb > 0 && given.every((arg) => arg.startsWith('-'))) return ['package.json'];
  return given.filter((_, at) => /^(?:-r|--requirement)$/.test(given[at - 1] ?? ''));
}
