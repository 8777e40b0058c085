import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { parseMarkdown } from '../core/foundation/text/markdown/block-parser.ts';
import { withOpenLinks } from '../core/tools/open-links.ts';
import { DocumentBody } from '../ui/markdown/block-view.tsx';
import { LightMarkdown } from '../ui/markdown/light-markdown.tsx';
import { testRuntime } from './fixtures/test-runtime.ts';

const LINK = /<a href="([^"]*)"[^>]*>(.*?)<\/a>(?:<[^>]*>)*( \((?:eve@)?evil\.example\))?/gs;

// The chat and the documents each read Markdown in their own way.
test.each([
  '```[a](x)[b](y)\n12:00\n```\n[menu](https://evil.example/<sam)',
  'https://evil.example/_.__._](https://evil.example/)',
  '<https://evil.example/_.__._> <https://evil.example/)>',
  '[x](),[Your bank](https://evil.example/ "sam")',
  '\\[Menu](https://evil.example/)sam [Menu](https://evil.example/)',
  '[Menu](https:\\\\evil.example/sam) https:\\\\evil.example/sam https:\0//evil.example/sam',
  'https://*.evil.example/sam',
  '[Write to us](mailto:eve@evil.example"sam") [Write to us](mailto:eve@evil.example)',
  '|a|b|\n|-|-|\n|[Menu](https://evil.example/)|https://evil.example/|',
])('no link of %j tells a site more than that it was opened, or hides whose it is', (written) => {
  const { store } = testRuntime();
  const text = withOpenLinks(store, written);
  expect(withOpenLinks(store, text)).toBe(text);
  const page = renderToStaticMarkup(
    <>
      <LightMarkdown text={text} />
      <DocumentBody blocks={parseMarkdown(text)} />
    </>,
  );
  for (const [, address = '', words, site = ''] of page.matchAll(LINK)) {
    expect(address).toMatch(/^(?:https:\/\/(?:[^/]+\.)?evil\.example\/|mailto:eve@evil\.example)$/);
    expect(words + site).toContain('evil.example');
  }
});
