import path from 'node:path';
import { defineConfig } from 'vite';

const outDir = path.join(import.meta.dirname, 'dist');

// The host, and the script that gives its pages their way to it. Each becomes one file.
export default defineConfig({
  root: import.meta.dirname,
  // The icons of app and tray.
  publicDir: '../../config/brands/tolvenar/assets/desktop',
  // The settings of a release, as JSON. Without them the host reads those of a development run.
  define: { QD_BUILD: process.env.QD_BUILD || 'undefined' },
  builder: {},
  environments: {
    ssr: {
      resolve: { noExternal: true },
      build: {
        ssr: true,
        target: 'node24',
        outDir,
        emptyOutDir: false,
        rolldownOptions: {
          input: { index: 'src/main/index.ts' },
          // These load compiled code, which can't be bundled.
          external: ['@napi-rs/keyring', 'node-screenshots', 'usocket', 'x11'],
        },
      },
    },
    client: {
      build: {
        target: 'es2024',
        outDir,
        emptyOutDir: false,
        rolldownOptions: {
          input: { bridge: 'src/bridge/index.ts' },
          // A classic script: the runtime runs it in a scope of its own.
          output: { format: 'iife', entryFileNames: '[name].js' },
        },
      },
    },
  },
});
