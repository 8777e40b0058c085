/*
 * Checks how a description is read from a skill's header: folded lines are joined by spaces and
 * quotes dropped, while a "|" block keeps its line break. The fields around it and the body must
 * come through too.
 */
import { expect, test } from 'vitest';
import { parseFrontmatter } from './skills.ts';

test.each([
  ['Reads PDFs. Use when: a PDF comes', 'Reads PDFs. Use when: a PDF comes'],
  ['Reads PDFs,\n  and fills in\n  their forms', 'Reads PDFs, and fills in their forms'],
  ['"Reads PDFs,\n  and fills in their forms"', 'Reads PDFs, and fills in their forms'],
  ['\n  Reads PDFs', 'Reads PDFs'],
  ['|\n  Reads PDFs\n  Fills in forms', 'Reads PDFs\nFills in forms'],
])('a skill describes itself as %j', (written, description) => {
  const { data, body } = parseFrontmatter(
    `---\nname: pdf\ndescription: ${written}\nlicense: MIT\n---\nBe brief.`,
  );
  expect(data).toEqual({ name: 'pdf', description, license: 'MIT' });
  expect(body).toBe('Be brief.');
});
