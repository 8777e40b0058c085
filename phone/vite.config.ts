import { defineConfig } from 'vite';
import { noNodeImports } from '../project/no-node-imports.ts';

export default defineConfig({
  plugins: [noNodeImports()],
  build: {
    modulePreload: false, // it needs a document, which a worker doesn't have
    rolldownOptions: {
      input: 'engine.worker.ts',
      output: { entryFileNames: '[name].js' },
    },
  },
});
