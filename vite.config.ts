/*
 * Sets up React and finds the tests outside build output.
 */
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  plugins: [react()],
  test: { include: ['**/*.test.{ts,tsx}'], exclude: ['node_modules/**', 'build/**'] },
});
