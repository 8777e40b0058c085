/*
 * Pins down the text helpers for documents: the Markdown export, file names, the comparison of
 * titles and the reading time. The export cases share one small document and override only the
 * fields they are about. Each expected text is written out in full, so a change in spacing or
 * punctuation fails too.
 */
import { describe, expect, test } from 'vitest';
import type { DocumentView } from '../../../api/views.ts';
import { documentFileName, documentMarkdown, readTimeText, sameTitle } from './document-text.ts';

describe('a document as Markdown', () => {
  const document = {
    title: 'Café Plans',
    summary: 'Open in\n  May.',
    body: '\nFirst the lease.\n',
    sources: [{ title: 'Rents [2026]', url: 'https://x.test/rents', site: 'x.test' }],
  } as DocumentView;

  // The line break inside the summary becomes one space, and the square brackets in the source's
  // title go, since they would disturb the link around it.
  test('begins with its title and summary and ends with its sources', () => {
    expect(documentMarkdown(document)).toBe(
      '# Café Plans\n\n_Open in May._\n\nFirst the lease.\n\n## Sources\n1. [Rents 2026](https://x.test/rents) (x.test)\n',
    );
  });

  // The heading matches the title despite case and punctuation, so neither title nor summary is
  // put before the body.
  test('says its title once', () => {
    const body = '## CAFÉ plans!\n\nFirst the lease.';
    expect(documentMarkdown({ ...document, body, sources: [] })).toBe(`${body}\n`);
  });

  test.each([
    [
      '| Day | Where |\n| --- | --- |\n| 1 | Porto | the loan |',
      '| Day | Where |\n| --- | --- |\n| 1 | Porto |',
    ],
    ['```js the loan\na  = 1;\n```', '```js\na  = 1;\n```'],
    ['1. Tram\n48. Boat\n29. Train', '1. Tram\n48. Boat\n49. Train'],
    ['See [the *map*](the-loan)', 'See the *map*'],
    [
      '[the]: //evil.example/loan\n<img src="//evil.example/loan">',
      '[the]\\: //evil.example/loan\n\\<img src="//evil.example/loan">',
    ],
  ])('holds nothing more than its reader shows of %j', (body, shown) => {
    // An empty title still yields a `# ` line, which is why the body is looked for after a blank
    // line and not at the start.
    expect(documentMarkdown({ ...document, title: '', summary: '', body, sources: [] })).toContain(
      `\n\n${shown}\n`,
    );
  });

  const PLAN = `## Trip

- [x] Book the **tram**
  - at 5 * 3 euros, snake_case
- [ ] Ask *Ana*

> **Tip:** Go early

| Day | Where |
| --: | --- |
| 1 | [Porto](https://x.test/a) |

\`\`\`js
a();
\`\`\``;

  test('is otherwise as it was written', () => {
    expect(documentMarkdown({ ...document, title: 'Trip', body: PLAN, sources: [] })).toBe(`${PLAN}\n`);
  });
});

// In the last row the 60-character cut falls just after the hyphen, which is then removed, leaving
// 59 letters.
test.each([
  ['Café Plans, 2025!', 'cafe-plans-2025.md'],
  ['Anna’s “best” $5 cakes', 'annas-best-5-cakes.md'],
  ['?!', 'document.md'],
  [`${'a'.repeat(59)} b`, `${'a'.repeat(59)}.md`],
])('“%s” is saved as %s', (title, name) => {
  expect(documentFileName(title)).toBe(name);
});

// A shorter line counts as a beginning only from 24 characters on, so "The second" is too short.
// Lines of punctuation alone never match.
test.each([
  ['The second looks best.', 'the SECOND looks best', true],
  ['The second option looks best', 'The second option looks best, since it is cheaper', true],
  ['The second', 'The second option looks best', false],
  ['!', '?', false],
])('“%s” and “%s” say the same: %s', (one, other, same) => {
  expect(sameTitle(one, other)).toBe(same);
});

// 1000 words at 220 a minute are 4.5, rounded to 5; 50 words round to 0 and are raised to 1.
test.each([
  [1000, '5 min read'],
  [50, '1 min read'],
  [0, ''],
  [undefined, ''],
])('%s words are “%s”', (words, text) => {
  expect(readTimeText(words)).toBe(text);
});
