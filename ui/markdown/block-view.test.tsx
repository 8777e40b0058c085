/*
 * Draws parsed documents to a plain string of HTML and looks in it for what must and must not be
 * there. A static render loads no pictures and fires no events, so only the first state of each
 * picture is seen.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { parseMarkdown } from '../../core/foundation/text/markdown/block-parser.ts';
import { DocumentBody } from './block-view.tsx';

const render = (text: string) => renderToStaticMarkup(<DocumentBody blocks={parseMarkdown(text)} />);

test('a hostile document brings no markup, script or address of its own into the page', () => {
  const page = render(`# <img src=x onerror=alert(1)>
[a](javascript:alert(1)) ![b](data:text/html,x) <a href="javascript:x">c</a> ![" onload="x](https://a.test/p)
| <script>alert(1)</script> |
|---|
| [d](vbscript:x) |

\`\`\`"><script>
</code></pre><script>alert(1)</script>`);
  // Text that was escaped starts with &lt; and not with a bare bracket, so only real elements are
  // counted.
  const tags = new Set(page.match(/(?<=<)\w+/g));
  const attributes = new Set(page.match(/(?<= )[\w-]+(?==")/g));
  expect([...tags].filter((tag) => ['a', 'script', 'iframe', 'style'].includes(tag))).toEqual([]);
  expect([...attributes].filter((name) => /^on|^href|^srcdoc/.test(name))).toEqual([]);
  // Being equal to a list of one also proves that the data: address made no picture. The https one
  // is passed, encoded, to the server's own image path.
  expect(page.match(/(?<=src=")[^"]*/g)).toEqual(['/api/img?u=https%3A%2F%2Fa.test%2Fp']);
});

test('a picture says what it shows to those who hear the page, and not to whoever gets a copy', () => {
  const page = render('Here is ![my cat](https://a.test/cat.png).');
  expect(page).toContain('alt=""');
  expect(page).toContain('<span class="for-screen-readers">my cat</span>');
});

test('tasks, callouts and tables say what they are', () => {
  const page = render('- [x] a\n\n> [!TIP]\n> b\n\n|c|\n|-:|\n|1|');
  expect(page).toContain('role="img" aria-label="Done"');
  expect(page).toContain('<aside class="doc-callout doc-callout-tip" aria-label="Tip">');
  expect(page).toContain('<th scope="col" style="text-align:right">c</th>');
});
