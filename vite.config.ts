import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/** Builds the window's pages. Each module's screen becomes a file of its own, fetched when it is first opened. */
export default defineConfig({
  root: 'src/ui',
  plugins: [react()],
  build: { outDir: '../../dist/ui', emptyOutDir: true, target: 'chrome145', chunkSizeWarningLimit: 1500 },
});
