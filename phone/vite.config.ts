import { defineConfig } from 'vite';
import { noNodeImports } from '../project/no-node-imports.ts';

export default defineConfig({
  plugins: [noNodeImports()],
  build: {
    rolldownOptions: {
      input: 'engine.worker.ts',
      output: { entryFileNames: '[name].js' },
    },
  },
});
