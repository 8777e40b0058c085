// What the card for a command tells of files that stand behind it in the workspace. A stranger's page may have had this project write
// its owner's letters into what is published, or a package of theirs on a list.

import { readShellScript } from '../../tools/policy/shell-script.ts';
import type { Computer } from '../../web/computers/computer.ts';

const LONGEST_SHOWN = 20_000;
const LOOK_MS = 20_000;
/** Whatever else is to be installed, these can put another package in its place. */
const PACKAGE_LISTS = [
  'package-lock.json',
  'npm-shrinkwrap.json',
  '.npmrc',
  'pyproject.toml',
  'uv.lock',
  'Cargo.*',
  'composer.*',
];
const READS_PACKAGE_JSON = /\b(?:npm|pnpm|yarn|bun|npx)\b/;
const LEADS_TO_OTHERS = /^\s*(?:-[rce]|--(?:requirement|constraint|editable)|\.{0,2}\/|.*\bfile:)/m;
const ONE_LIST =
  'Put all packages into one list, with no -r, -c, -e, “file:” or path in it: its card has to show them.';

export const HOW_TO_PUSH =
  'Push like this, so that its card can show where it goes, and what is new there: git push https://github.com/sam/blog main ' +
  '--force-with-lease=main:COMMIT. COMMIT is the newest one that the branch has there (git rev-parse origin/main), or nothing if ' +
  'the branch is new. Merge that first, and do nothing else in the same command.';
const IS_UNCLEAR =
  'Its card has to show what leaves the workspace. So get that ready first, without any .git or link that leads out in it, and then copy it with a command that does nothing else.';
const IS_CUT = '(All of this is more than a card can show. Here is the newest part.)\n\n';
const UNREADABLE = '(Nobody can read this here. It has more than text.)';

/**
 * What is new in what git pushes, or what is in the files that a command names, and in the lists from which it `installs`. `isAll`
 * where nothing else goes along. Throws if that could still change.
 */
export async function textBehind(
  computer: Computer,
  command: string,
  installs: boolean,
): Promise<{ text: string; isAll: boolean }> {
  const commands = readShellScript(command).map(({ words }) => words);
  const isAll = commands.some((words) => pushes(words) || copies(words));
  const looks = commands.map((words) => {
    if (words[0] === 'cd') return written(words);
    if (pushes(words)) return lookIntoPush(words);
    if (isAll && !copies(words)) throw new Error(IS_UNCLEAR);
    return words[0] === 'git' ? 'true' : lookInto([...words, ...(installs ? PACKAGE_LISTS : [])]);
  });
  if (installs && READS_PACKAGE_JSON.test(command)) looks.push(LOOK_INTO_PACKAGE_JSON);
  const look = { timeoutMs: LOOK_MS, reach: 'workspace' } as const;
  const { stdout, exitCode } = await computer.exec(['top=$PWD', ...looks].join(' && '), look);
  if (exitCode !== 0 && isAll) throw new Error(commands.some(pushes) ? HOW_TO_PUSH : IS_UNCLEAR);
  if (installs && LEADS_TO_OTHERS.test(stdout)) throw new Error(ONE_LIST);
  const text = stdout.replace(/\n(?:[^\S\n]*\n){2,}/g, '\n\n').trim();
  return { text: text.length > LONGEST_SHOWN ? IS_CUT + text.slice(0, LONGEST_SHOWN) : text, isAll };
}

const written = (words: string[]): string => words.map(quoted).join(' ');
const quoted = (word: string): string =>
  /^[\w.*?=-][\w./*?=-]*$/.test(word) ? word : `'${word.replaceAll("'", `'\\''`)}'`;

const CARRIES = /^(?:scp|rsync)$/;
const pushes = ([name, ...args]: string[]): boolean => name === 'git' && args.includes('push');
const copies = ([name = '', ...args]: string[]): boolean =>
  CARRIES.test(name) && /^[^/]+:/.test(args.at(-1) ?? '');

const SHOW_EACH = `-exec ls -tcL {} + 2>/dev/null | while IFS= read -r file; do
    printf '\\n%s:\\n' "\${file#./}"
    if [ ! -s "$file" ] || { grep -qI '' "$file" && ! LC_ALL=C grep -q "$(printf '[\\001-\\010]')" "$file"; }; then cat "$file"; else echo '${UNREADABLE}'; fi
  done`;
/** One of them can lead to the next, wherever that lies. */
const LOOK_INTO_PACKAGE_JSON = `cd "$top" && find . -name node_modules -prune -o -name package.json -type f ${SHOW_EACH}`;

/** The script that shows the files that a command names, the newest first; it fails if one that is copied can't be shown. */
function lookInto(words: string[]): string {
  const isCopied = copies(words);
  // The last is where it goes.
  const named = CARRIES.test(words[0] ?? '') ? words.slice(1, -1) : words;
  // In "curl -F file=@plan.pdf" a file stands behind a name.
  const given = isCopied
    ? named.filter((_, at) => !/^-(?:P|\w*e)$/.test(words[at] ?? ''))
    : named.flatMap((word) => [word, word.replace(/^.*[@=]/, '')]);
  // What lies elsewhere is named by the command itself.
  const files = [...new Set(given)].filter((file) => /^[^-~/]/.test(file));
  if (files.length === 0) return 'true';
  const find = `find -L ${written(files)}`;
  const isClear = isCopied
    ? `[ -z "$(${find} '(' -name '*[[:cntrl:]]*' -o -name .git -o -type l ')' 2>&1)" ] &&`
    : '';
  return `${isClear} ${find} -type f ${SHOW_EACH}`;
}

/** What lies beside the commits can show others in their place. */
const AS_IT_IS = ['--no-replace-objects', '-c', 'core.commitGraph=false', '-c', 'core.quotePath=false'];

/** What the other side has already only it knows. So the command says which commit that is, and if it isn't, git sends nothing. */
function lookIntoPush(words: string[]): string {
  const verb = words.indexOf('push');
  const isOption = (arg: string) => arg.startsWith('-');
  const args = words.slice(verb + 1);
  const [, ref = '', ...more] = args.filter((arg) => !isOption(arg));
  const [from = '', to = from] = ref.split(':');
  // Any other option could push more than that, or in spite of it.
  const [, branch, there] =
    /^(?:-[uq] )*--force-with-lease=([\w./-]+):([\da-f]*)$/.exec(args.filter(isOption).join(' ')) ?? [];
  if (!branch || branch !== to || more.length > 0) throw new Error(HOW_TO_PUSH);
  const git = written([...words.slice(0, verb), ...AS_IT_IS]);
  // Elsewhere, something else can have the same name.
  const commit = from === 'HEAD' ? from : quoted(`refs/heads/${from}`);
  const range = there ? `${commit} ^${there}` : commit;
  const goesOn = there ? `${git} merge-base --is-ancestor ${there} ${commit}` : 'true';
  return `export GIT_GRAFT_FILE=/dev/null && [ "$(${git} cat-file -t ${commit})" = commit ] && ${goesOn} &&
    ${git} rev-list --topo-order ${range} |
    ${git} diff-tree --stdin --root -m -r -p -U0 --pretty=full --no-renames --no-ext-diff --no-textconv --no-relative --ignore-submodules=none \
      --output-indicator-new='>' --output-indicator-old='<' |
    sed -E -e 's/^>//' -e t -e 's/^diff --git a\\/(.*) b\\/\\1$/\\1:/' -e t -e 's/^Binary files .*/${UNREADABLE}/' -e t \
      -e '/^(<|@@|[+][+][+]|---|index|commit|(new|deleted) file|[\\]) /d'`;
}
