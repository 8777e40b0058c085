import { defineConfig, mergeConfig } from 'vite';
import { noNodeImports } from '../project/no-node-imports.ts';
import { hashOfSources } from '../project/sources.js';
import page from '../ui/vite.config.ts';

export default mergeConfig(
  page,
  defineConfig({
    // The files work from whatever folder they are served.
    base: './',
    define: { 'import.meta.env.REVISION': JSON.stringify(hashOfSources().slice(0, 7)) },
    worker: { format: 'es', plugins: () => [noNodeImports()] },
    // The files are on the phone already: their size on the wire is of no interest.
    build: { reportCompressedSize: false, chunkSizeWarningLimit: 2000 },
  }),
);
