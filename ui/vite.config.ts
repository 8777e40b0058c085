import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { noNodeImports } from '../project/no-node-imports.ts';

const core = `http://127.0.0.1:${process.env.KELVO_PORT || 4545}`;

export default defineConfig({
  plugins: [react(), noNodeImports()],
  worker: { format: 'es' },
  server: { proxy: { '/api': core, '/hooks': core } },
});
