import { defineConfig, mergeConfig, type Plugin } from 'vite';
import { noNodeImports } from '../scripts/no-node-imports.ts';
import { hashOfSources } from '../scripts/sources.js';
import page from '../ui/vite.config.ts';

/** A phone makes no calls and reads nothing aloud, and what that needs is five times the size of all the rest. */
const withoutSpeech: Plugin = {
  name: 'without-speech',
  load: { filter: { id: /speech\.worker\.ts/ }, handler: () => '' },
};

export default mergeConfig(
  page,
  defineConfig({
    // The files work from whatever folder they are served.
    base: './',
    define: { 'import.meta.env.REVISION': JSON.stringify(hashOfSources().slice(0, 7)) },
    worker: { plugins: () => [noNodeImports(), withoutSpeech] },
    // The files are on the phone already: their size on the wire is of no interest.
    build: { reportCompressedSize: false, chunkSizeWarningLimit: 2000 },
  }),
);
