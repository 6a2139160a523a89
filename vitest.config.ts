import { availableParallelism } from 'node:os';
import path from 'node:path';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig, type TestProjectConfiguration } from 'vitest/config';
import type { ProjectConfig } from 'vitest/node';
import { chromiumOptions, QUICK_START } from './tools/chromium.ts';

// A test ends as soon as it is done; on a busy machine that may take its time.
const patience = {
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 90_000 } },
};

/** They need the program for this computer, which doesn't run on Windows. */
const withoutWindows = [
  'apps/cloud-helper/**',
  'apps/desktop/src/main/helper/**',
  'e2e/{dayOnThisComputer,deviceItems,localImports,scriptedProgram,thisComputer}.test.ts',
];
/** They replace modules, or try what a page does only once: no other file can have their page. */
const ownPage = [
  'web-user/src/app/platform/auth/webLogin.test.tsx',
  'web-user/src/kit/ui/tooltip/tooltips.test.tsx',
  'web-user/src/panel/document/Markdown.test.tsx',
  'web-user/src/session/session-page/SessionPage.test.tsx',
  'web-user/src/start/mount.test.tsx',
];
const exclude = process.platform === 'win32' ? withoutWindows : [];

/** Tests that run in a browser. */
const pages = (name: string, files: Partial<ProjectConfig>): TestProjectConfiguration => ({
  extends: true,
  optimizeDeps: { entries: ['web-user/src/**/*.{ts,tsx}', 'tools/pageSetup.ts'] },
  test: {
    name,
    include: ['{packages/*,apps/*,web-user}/src/**/*.test.tsx'],
    setupFiles: ['tools/pageSetup.ts'],
    ...patience,
    browser: {
      enabled: true,
      headless: true,
      // As large as the app's window.
      viewport: { width: 1280, height: 800 },
      screenshotFailures: false,
      provider: playwright({ launchOptions: { ...chromiumOptions, args: [QUICK_START] } }),
      instances: [{ browser: 'chromium' }],
      commands: {
        // Takes the pointer out of the page, where it would rest on the next test's elements, and
        // presses a key that does nothing: after a click, the focus shows less than for the keyboard.
        async parkPointer({ page }) {
          await page.mouse.move(-1, -1);
          await page.keyboard.press('F8');
        },
      },
    },
    ...files,
  },
});

// *.test.ts runs in Node, *.test.tsx in Chromium, e2e/ drives the built pages.
export default defineConfig({
  test: {
    // What a test that passes has logged on its way says nothing to anybody.
    silent: 'passed-only',
    restoreMocks: true,
    // Node has as many beside the browser, where each first loads all modules: that costs as much as a
    // hundred tests.
    maxWorkers: Math.ceil(availableParallelism() / 2),
    unstubGlobals: true,
    unstubEnvs: true,
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{packages/*,apps/*,web-user}/src/**/*.test.ts'],
          exclude,
          setupFiles: ['tools/patientWaits.ts', 'tools/nodeSetup.ts'],
          isolate: false,
          ...patience,
        },
      },
      pages('page', { exclude: ownPage, isolate: false }),
      pages('ownPage', { include: ownPage }),
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['e2e/*.test.ts'],
          exclude,
          setupFiles: ['tools/patientWaits.ts', 'e2e/patientPages.ts'],
          globalSetup: 'e2e/setup.ts',
          ...patience,
          // Each wait in them has its own end. Many waits together may be long.
          testTimeout: 600_000,
          hookTimeout: 600_000,
          // The app starts again and again in them, and needn't read its sources anew.
          env: {
            NODE_COMPILE_CACHE: path.join(import.meta.dirname, 'node_modules/.cache/compile'),
          },
          // Whole apps want the machine to themselves, and each is several programs.
          sequence: { groupOrder: 1 },
          maxWorkers: Math.max(1, Math.ceil(availableParallelism() * 0.75)),
        },
      },
    ],
  },
});
