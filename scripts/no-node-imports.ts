import { isBuiltin } from 'node:module';
import { relative } from 'node:path';
import type { Plugin } from 'vite';

/** Ends a build for browsers and phones when a file asks for something that only Node has. */
export function noNodeImports(): Plugin {
  return {
    name: 'no-node-imports',
    // The developers' server also reads files that a build only copies, and that never take their way for Node.
    apply: 'build',
    enforce: 'pre',
    resolveId(source, importer = '') {
      if (!isBuiltin(source)) return;
      this.error(
        `${relative(process.cwd(), importer)} imports "${source}", which a phone doesn't have. ` +
          'What a computer and a phone do differently belongs into core/foundation/platform/.',
      );
    },
  };
}
