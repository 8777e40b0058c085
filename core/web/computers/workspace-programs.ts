// Git and npm run programs that a folder's own files name: hooks, filters, install scripts. A vorl writes such files unasked,
// so none of them runs beside a command that was allowed to leave the workspace: its card didn't show them.

import { escapeRegExp } from '../../foundation/text/text.ts';

const GIT_SETTINGS = {
  'core.hooksPath': '/dev/null',
  'core.fsmonitor': 'false',
  'credential.helper': '',
  'protocol.ext.allow': 'never',
  // The workspace says where parts of a repository come from, and no card does.
  'push.recurseSubmodules': 'no',
  'fetch.recurseSubmodules': 'no',
  'submodule.recurse': 'false',
};

/** To share a connection with later commands, it would leave something in the owner's home. */
const SSH = 'ssh -o ControlMaster=no';

/** Counts for more than what stands in any file. */
export const NO_WORKSPACE_PROGRAMS: Record<string, string> = {
  ...Object.fromEntries(
    Object.entries(GIT_SETTINGS).flatMap(([key, value], at) => [
      [`GIT_CONFIG_KEY_${at}`, key],
      [`GIT_CONFIG_VALUE_${at}`, value],
    ]),
  ),
  GIT_CONFIG_COUNT: String(Object.keys(GIT_SETTINGS).length),
  GIT_SSH_COMMAND: SSH,
  RSYNC_RSH: SSH,
  'BASH_FUNC_scp%%': '() { command scp -o ControlMaster=no "$@"; }',
  GIT_PROXY_COMMAND: '',
  GIT_NO_LAZY_FETCH: '1',
  GIT_ASKPASS: '',
  GIT_EDITOR: 'true',
  GIT_PAGER: 'cat',
  npm_config_git: 'git',
  npm_config_script_shell: 'sh',
  npm_config_node_options: '--no-warnings',
  npm_config_ignore_scripts: 'true',
  npm_config_registry: 'https://registry.npmjs.org/',
};

/**
 * All others could name a program, by any name, or another address: aliases, filters, "insteadOf". A remote can be called like an
 * address, too, and so can the file of one.
 */
const PLAIN_SETTINGS = [
  'core\\.(repositoryformatversion|filemode|bare|logallrefupdates|ignorecase|precomposeunicode|symlinks|autocrlf|eol|worktree)',
  'remote\\.[^:]*\\.(url|pushurl|fetch|push|tagopt|prune|mirror)',
  'submodule\\.(.*\\.)?(url|active|branch)',
  '(branch|user|author|committer|init|pull|color|advice)\\..*',
  'extensions\\.(objectformat|refstorage|worktreeconfig)',
  'push\\.(default|autosetupremote)',
  'fetch\\.(prune|prunetags|parallel|output)',
  'merge\\.(ff|conflictstyle)',
  'lfs\\.(repositoryformatversion|.*\\.(access|locksverify))',
  ...Object.keys(GIT_SETTINGS).map(escapeRegExp),
].join('|');

/** Tells if a link leads out of the workspace, or out of what is copied. What can't be followed may lead anywhere. */
export const FIND_WAYS_OUT = `
for place in "$(pwd -P)" "$@"; do
  { find "$place" -type l -exec readlink -f {} + 2>&1 || echo none; } | while IFS= read -r end; do
    case $end in "$place"|"$place"/*|/usr/*|/bin/*|/lib*/*|/opt/*|/nix/*) ;;
      *) echo "A link leads out of the workspace, or of what is copied. “find $place -type l” shows all."; break ;;
    esac
  done
done
true`;

/**
 * Lists each other setting of the repositories below, with its file. What they are called doesn't tell them from other folders.
 * The files of one that has its folder elsewhere would go there.
 */
export const FIND_GIT_SETTINGS = `
find . >/dev/null 2>&1 || echo 'One of these folders is closed to a look.'
find . -name '*@*:*' -exec echo {} is called like an address ';'
is_here() { (cd "\${1%/*}" && cd "$2" && case $(pwd -P)/ in "$top"/*) ;; *) false ;; esac) 2>/dev/null; }
top=$(pwd -P)
find . '(' -name config -o -name config.worktree ')' -print0 2>/dev/null | while IFS= read -rd '' file; do
  [ -e "\${file%/*}/objects" ] || [ -e "\${file%/*}/HEAD" ] || continue
  git config --file "$file" --includes --name-only --list 2>/dev/null | grep -Eiv '^(${PLAIN_SETTINGS})$' |
    while read -r setting; do echo "$file sets $setting"; done
  folder=$(git config --file "$file" core.worktree) && ! is_here "$file" "$folder" && echo "$file sets core.worktree"
done
true`;
