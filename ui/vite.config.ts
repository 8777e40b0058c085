import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { noNodeImports } from '../scripts/no-node-imports.ts';

const core = `http://127.0.0.1:${process.env.KELVO_PORT || 4545}`;

export default defineConfig({
  plugins: [react(), noNodeImports()],
  worker: { format: 'es' },
  // The speech models run on the processor, and the runtime made for that is half the size.
  resolve: { alias: { 'onnxruntime-web/webgpu': 'onnxruntime-web/wasm' } },
  // Only workers import them. Found late, they would reload the page under the developer's hands.
  optimizeDeps: { include: ['@huggingface/transformers', 'kokoro-js'] },
  server: {
    proxy: { '/api': core, '/hooks': core },
    // As the core sends them: only with these may the speech models use threads.
    headers: {
      'cross-origin-opener-policy': 'same-origin',
      'cross-origin-embedder-policy': 'require-corp',
    },
  },
});
