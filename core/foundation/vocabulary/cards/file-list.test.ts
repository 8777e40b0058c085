/*
 * Checks that a list of files comes back from its text as it was written, and that a text which
 * leaves doubt gives null instead of a guess.
 */
import { expect, test } from 'vitest';
import { readFileList, writeFileList } from './file-list.ts';

test.each([
  [['Documents/a.txt']],
  [['Documents/a.txt', 'Documents/old/b (2 files)']],
  [['Photos/a, b.png', 'Photos/c.png']],
])('the files %j are listed as they were named', (paths) => {
  // Without `?? {}` a null would throw here, before the expectations could tell what differs.
  const { lead, files = [] } = readFileList(writeFileList('Move to the trash', paths)) ?? {};
  expect(lead).toBe('Move to the trash');
  expect(files.map(({ dir, name }) => dir + name)).toEqual(paths);
});

test('a removal lists its files only when every one can be told apart', () => {
  const files = [
    { dir: 'Documents/', name: 'a.txt' },
    { dir: 'Documents/old/', name: '-b, c.txt' },
  ];
  expect(readFileList('Delete: \n- Documents/a.txt\n- Documents/old/-b, c.txt\n(2 files)')).toEqual({
    lead: 'Delete',
    files,
  });
  expect(readFileList('Delete for good: Documents/a.txt (1 file)')?.files).toEqual([files[0]]);
  // In turn: no folder, two names for a count of three, a slash before the colon, and no count.
  for (const text of [
    'Delete: a.txt (1 file)',
    'Delete: Documents/a.txt, b/c (3 files)',
    'Delete Documents/a: b/c (1 file)',
    'Delete: Documents/a.txt',
  ])
    expect(readFileList(text)).toBeNull();
});
