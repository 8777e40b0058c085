// Python and Node look for a module by its name, and take whatever lies there. These run first in each of them, and let them find
// nothing that an earlier project left in the workspace: it may have done so for a page that it read.

/**
 * "csv.py" beside a script would also stand in for Python's own module, so what is installed comes first. An old script, which
 * somebody starts by its name, gets what was left with it, and nothing that came much later. "test.py" is too usual a name for a
 * script.
 */
const PYTHON_START = `import os, sys
from importlib.machinery import PathFinder, SourceFileLoader
from importlib.util import cache_from_source

installed = list(sys.path)
workspace = os.path.join(os.environ.get('LEFT_IN', ''), '')
began = float(os.environ.get('LEFT_BEFORE', 0))
installs = [[float(time) for time in span.split('-')] for span in os.environ.get('INSTALLED', '').split()]

def is_left(file):
    if not os.path.isfile(file) or not os.path.abspath(file).startswith(workspace):
        return False
    time = os.stat(file).st_ctime * 1000
    return time < began and not any(start <= time <= end for start, end in installs)

words = getattr(sys, 'orig_argv', [])[1:]
script = next((word for word in words if word.endswith('.py') and os.path.isfile(word)), None)
is_old = script is not None and is_left(script)
left_with = os.stat(script).st_ctime + float(os.environ.get('LEFT_WITHIN', 0)) if is_old else 0

class FromSource(SourceFileLoader):
    """What was left compiled needn't be what stands in the source."""
    def get_code(self, name):
        return self.source_to_code(self.get_data(self.path), self.path)

class InstalledFirst:
    @staticmethod
    def find_spec(name, path=None, target=None):
        found = None if path or name == 'test' else PathFinder.find_spec(name, installed)
        if found and found.origin:
            return found
        own = PathFinder.find_spec(name, path)
        if not own or not own.origin:
            return own
        package = sys.modules.get(name.rpartition('.')[0])
        if is_left(own.origin) and os.stat(own.origin).st_ctime > left_with and not getattr(package, '__file__', None):
            file = os.path.relpath(own.origin)
            both = f'{script} {file}' if is_old else file
            raise ModuleNotFoundError(
                f'{file} was left here by an earlier project. If you need it, read it first, and then: touch {both}', name=name)
        if type(own.loader) is SourceFileLoader and is_left(cache_from_source(own.origin)):
            own.loader = FromSource(name, own.origin)
        return own

sys.meta_path.insert(sys.meta_path.index(PathFinder), InstalledFirst)
`;

/** A file that a script names by its path is free: './board.js'. */
const NODE_START = `const { statSync } = require('node:fs');
const { registerHooks } = require('node:module');
const { relative, sep } = require('node:path');
const { fileURLToPath } = require('node:url');

const { LEFT_IN = '', LEFT_BEFORE = '0', INSTALLED = '' } = process.env;
const installs = INSTALLED.split(' ').map((span) => span.split('-').map(Number));

function isLeft(file) {
  if (!file.startsWith(LEFT_IN + sep)) return false;
  const { ctimeMs } = statSync(file);
  return ctimeMs < Number(LEFT_BEFORE) && !installs.some(([start, end]) => start <= ctimeMs && ctimeMs <= end);
}

registerHooks?.({
  resolve(name, context, next) {
    const found = next(name, context);
    if (!found.url.startsWith('file:')) return found;
    const file = fileURLToPath(found.url);
    const isLookedFor = file.includes(sep + 'node_modules' + sep) || (context.parentURL && !/^(?:[./#]|[a-z]+:)/i.test(name));
    if (!isLookedFor || !isLeft(file)) return found;
    const path = relative('', file);
    const why = path + ' was left here by an earlier project. Install it, or, if you need this one, read it first, and then: touch ' + path;
    throw Object.assign(new Error(why), { code: context.conditions?.includes('import') ? 'ERR_MODULE_NOT_FOUND' : 'MODULE_NOT_FOUND' });
  },
});
`;

/** What stands in the folder that is given to `withoutLeftModules`. */
export const STARTS = { 'sitecustomize.py': PYTHON_START, 'node.cjs': NODE_START };

/**
 * What a command needs in its environment. LEFT_BEFORE is when its project began. What came with an install that the owner
 * allowed, in one of the spans in INSTALLED, is no leftover. LEFT_WITHIN is how many seconds may lie between the files of one
 * program. Nobody can set the time that they are compared with (ctime).
 */
export function withoutLeftModules(
  starts: string,
  left: Record<'LEFT_IN' | 'LEFT_BEFORE' | 'INSTALLED', string>,
): Record<string, string> {
  const forNode = `--require "${starts}/node.cjs"`;
  // An ".npmrc" could name others.
  return {
    ...left,
    LEFT_WITHIN: '3600',
    PYTHONPATH: starts,
    NODE_OPTIONS: forNode,
    npm_config_node_options: forNode,
  };
}
