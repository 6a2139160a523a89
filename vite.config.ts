import path from 'node:path';
import react from '@vitejs/plugin-react';
import { BRAND } from '@qd/brand/brand.ts';
import { attachLocalService } from '@qd/local-service';
import { defineConfig, type Plugin } from 'vite';
import { previewLinkPaths } from './tools/previewLinkPaths.ts';

// The development server answers the service's addresses itself.
const localService: Plugin = {
  name: 'local-service',
  async configureServer({ middlewares, httpServer }) {
    await attachLocalService(middlewares, httpServer, {
      folder: path.join(import.meta.dirname, '.local'),
      withSamples: true,
      appScheme: BRAND.desktop.schemes[0],
    });
  },
};

export default defineConfig({
  root: 'web-user',
  base: './',
  plugins: [react(), localService, previewLinkPaths],
  // The service itself decides whose pages it answers.
  server: { cors: false },
  worker: { format: 'es' },
  build: {
    outDir: '../dist/web',
    emptyOutDir: true,
    target: 'es2024',
    sourcemap: true,
    // Grammars of the highlighter are large, and load only when their language is shown.
    chunkSizeWarningLimit: 1_300,
    rolldownOptions: {
      checks: { pluginTimings: false },
      // All that the start needs in one file, where some eighty would each be asked for.
      output: { codeSplitting: { groups: [{ name: 'start', tags: ['$initial'] }] } },
    },
  },
});
