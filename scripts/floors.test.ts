/*
 * Feeds `brokenRules` made-up sources, as a map from path to text, so no files are read. Each
 * broken case is built to break a single rule, and the last test gathers imports that look alike
 * but are allowed.
 */
import { expect, test } from 'vitest';
import { brokenRules } from './floors.ts';

// Type imports count for floors and circles as well. In the first case `core/tools` is on floor 5
// and `core/runtime` on floor 2, so the import goes down by -3, which is upwards. In the case of
// two rooms, `ui/client` imports `ui/kit` twice and the other way is taken once, so only the
// single import is told.
test.each<[string, Record<string, string>]>([
  [
    'core/tools/a.ts imports core/runtime/b.ts: imports run downwards',
    { 'core/tools/a.ts': "import type {\n  B,\n} from '../runtime/b.ts';", 'core/runtime/b.ts': '' },
  ],
  [
    'api/a.ts imports ui/kit/b.ts: imports run downwards',
    { 'api/a.ts': "const b = await import('../ui/kit/b.ts');", 'ui/kit/b.ts': '' },
  ],
  [
    'ui/kit/a.ts imports ui/client/b.ts: between two rooms',
    {
      'ui/kit/a.ts': "import '../client/b.ts';",
      'ui/client/b.ts': "import '../kit/d.ts';",
      'ui/client/c.ts': "import '../kit/d.ts';",
      'ui/kit/d.ts': '',
    },
  ],
  [
    'api/a.ts imports api/b.ts imports api/a.ts: files may not form a circle',
    { 'api/a.ts': "export { b } from './b.ts';", 'api/b.ts': "import type { A } from './a.ts';" },
  ],
  [
    'ui/chat/a.ts imports api/b.ts: the page takes only',
    { 'ui/chat/a.ts': "import { b } from '../../api/b.ts';", 'api/b.ts': '' },
  ],
  [
    'ui/chat/a.ts imports core/foundation/storage/b.ts: the page takes only',
    {
      'ui/chat/a.ts': "import { b } from '../../core/foundation/storage/b.ts';",
      'core/foundation/storage/b.ts': '',
    },
  ],
  ['core/web/a.ts imports node:fs: only platform', { 'core/web/a.ts': "import fs from 'node:fs';" }],
  ['core/attic/a.ts is in no room', { 'core/attic/a.ts': '' }],
])('tells that %s', (sentence, sources) => {
  // The list must have exactly one entry: a second sentence from another rule fails the test.
  expect(brokenRules(sources)).toEqual([expect.stringContaining(sentence)]);
});

test('lets through what the rules allow', () => {
  // `phone` stands on top of both wings, so it may import from `ui` and `api` alike. The test file
  // is exempt by its name, though it imports upwards and from `node:`.
  const sources = {
    'phone/main.ts': "import '../ui/chat/a.ts';\nimport '../api/b.ts';",
    'ui/chat/a.ts': "import type { B } from '../../api/b.ts';\nimport '../../core/foundation/text/c.ts';",
    'api/b.ts': '',
    'core/foundation/text/c.ts': '',
    'core/foundation/text/c.test.ts': "import 'node:fs';\nimport '../../../api/b.ts';",
    'core/foundation/platform/computer/files.ts': "import 'node:fs';",
  };
  expect(brokenRules(sources)).toEqual([]);
});
