// Git and npm run programs that a project's own files name: hooks, filters, install scripts. A vorl writes such files unasked,
// so none of them runs beside a command that was allowed to leave the workspace: its card didn't show them.

const GIT_SETTINGS = {
  'core.hooksPath': '/dev/null',
  'core.fsmonitor': 'false',
  'credential.helper': '',
  'protocol.ext.allow': 'never',
};

/** Counts for more than what stands in any file. */
export const NO_WORKSPACE_PROGRAMS: Record<string, string> = {
  ...Object.fromEntries(
    Object.entries(GIT_SETTINGS).flatMap(([key, value], at) => [
      [`GIT_CONFIG_KEY_${at}`, key],
      [`GIT_CONFIG_VALUE_${at}`, value],
    ]),
  ),
  GIT_CONFIG_COUNT: String(Object.keys(GIT_SETTINGS).length),
  GIT_SSH_COMMAND: 'ssh',
  GIT_PROXY_COMMAND: '',
  GIT_ASKPASS: '',
  GIT_EDITOR: 'true',
  GIT_PAGER: 'cat',
  npm_config_ignore_scripts: 'true',
  npm_config_git: 'git',
  npm_config_script_shell: 'sh',
  npm_config_node_options: '',
  npm_config_registry: 'https://registry.npmjs.org/',
};

/** All others could name a program, by any name, or another address: aliases, filters, "insteadOf". */
const PLAIN_SETTINGS = [
  'core\\.(repositoryformatversion|filemode|bare|logallrefupdates|ignorecase|precomposeunicode|symlinks|autocrlf|eol|worktree)',
  'remote\\..*\\.(url|pushurl|fetch|push|tagopt|prune|mirror|promisor|partialclonefilter)',
  'submodule\\.(.*\\.)?(url|active|branch)',
  '(branch|user|author|committer|init|pull|push|color|advice|extensions)\\..*',
  'fetch\\.(prune|prunetags|parallel|output)',
  'merge\\.(ff|conflictstyle)',
  'lfs\\.(repositoryformatversion|.*\\.(access|locksverify))',
].join('|');

/**
 * Lists each other setting of the repositories below, with its file. What they are called doesn't tell them from other folders.
 * The files of one that has its folder elsewhere would go there.
 */
export const FIND_GIT_SETTINGS = `
find . >/dev/null 2>&1 || echo 'One of these folders is closed to a look.'
is_here() { (cd "\${1%/*}" && cd "$2" && case $(pwd -P)/ in "$top"/*) ;; *) false ;; esac) 2>/dev/null; }
top=$(pwd -P)
find . -name config -print0 -o -name config.worktree -print0 2>/dev/null | while IFS= read -rd '' file; do
  [ -e "\${file%/*}/objects" ] || [ -e "\${file%/*}/HEAD" ] || continue
  git config --file "$file" --includes --name-only --list 2>/dev/null | grep -Eiv '^(${PLAIN_SETTINGS})$' |
    while read -r setting; do echo "$file sets $setting"; done
  folder=$(git config --file "$file" core.worktree) && ! is_here "$file" "$folder" && echo "$file sets core.worktree"
done`;

/**
 * Python takes a "csv.py" beside a script for its own module, whichever project left it there. With this, what is installed comes
 * first, and a new script finds nothing that an earlier project left at the top of the workspace. PROJECT_BEGAN says when this one
 * began. "test.py" is too usual a name for a script.
 */
export const PYTHON_START = `import os, sys
from importlib.machinery import PathFinder

installed = list(sys.path)
workspace = os.environ.get('PROJECT_WORKSPACE', '')
began = float(os.environ.get('PROJECT_BEGAN', 0))

def is_left(file):
    # Nobody can set this time.
    return os.stat(file).st_ctime < began

words = getattr(sys, 'orig_argv', [])[1:]
script = next((word for word in words if word.endswith('.py') and os.path.isfile(word)), None)
is_old = script is not None and is_left(script)

class InstalledFirst:
    @staticmethod
    def find_spec(name, path=None, target=None):
        *parents, _ = name.split('.')
        if parents and getattr(sys.modules.get('.'.join(parents)), '__file__', None):
            return None
        found = None if path or name == 'test' else PathFinder.find_spec(name, installed)
        if found and found.origin:
            return found
        own = PathFinder.find_spec(name, path)
        at_top = PathFinder.find_spec(name, [os.path.join(workspace, *parents)])
        if is_old or not (own and at_top and own.origin and own.origin == at_top.origin and is_left(own.origin)):
            return None
        file = os.path.relpath(own.origin)
        raise ModuleNotFoundError(
            f'{file} was left here by an earlier project. If you need it, read it first, and then: touch {file}', name=name)

sys.meta_path.insert(sys.meta_path.index(PathFinder), InstalledFirst)
`;
