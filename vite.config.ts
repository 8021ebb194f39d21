import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  root: 'src/ui',
  base: './',
  plugins: [react()],
  worker: { format: 'es' },
  build: { outDir: '../../build/ui', emptyOutDir: true, target: 'esnext', chunkSizeWarningLimit: 4000 },
});
