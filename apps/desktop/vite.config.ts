import path from 'node:path';
import { defineConfig, type Plugin } from 'vite';
import type { BuildSettings } from './src/main/config.ts';

/** The settings of a release, as JSON. Without them the host reads those of a development run. */
const settings = process.env.QD_BUILD;

/** Tells whoever finds the app's files what kind of build they are. */
const buildFlags: Plugin = {
  name: 'build-flags',
  applyToEnvironment: ({ name }) => name === 'ssr',
  generateBundle() {
    const build = settings ? (JSON.parse(settings) as BuildSettings) : null;
    const flags = {
      release: build !== null,
      isolated: Boolean(build?.isolatedUserData),
      variant: build?.variant ?? '',
    };
    this.emitFile({ type: 'asset', fileName: 'build-flags.json', source: JSON.stringify(flags) });
  },
};

// The host, and the script that gives its pages their way to it. Each becomes one file.
export default defineConfig({
  root: import.meta.dirname,
  // The icons of app and tray.
  publicDir: '../../config/brands/tolvenar/assets/desktop',
  define: { QD_BUILD: settings || 'undefined' },
  plugins: [buildFlags],
  build: { outDir: path.join(import.meta.dirname, 'dist'), emptyOutDir: false },
  builder: {},
  environments: {
    ssr: {
      resolve: { noExternal: true },
      build: {
        ssr: true,
        target: 'node24',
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
        rolldownOptions: {
          input: { bridge: 'src/bridge/index.ts' },
          // A classic script: the runtime runs it in a scope of its own.
          output: { format: 'iife', entryFileNames: '[name].js' },
        },
      },
    },
  },
});
