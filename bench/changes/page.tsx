import type { SessionDiffFile } from '@qd/contracts/diff.ts';
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import type { ComponentType } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { AppServicesProvider } from '@qd/web-user/app/AppServicesProvider.tsx';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import { PlatformProvider } from '@qd/web-user/app/platform/PlatformProvider.tsx';
import type { Services } from '@qd/web-user/app/services/services.ts';
import '@qd/web-user/kit/ui/theme/base.css';
import { ChangesView } from '@qd/web-user/panel/changes/ChangesView.tsx';
import { FilesProvider } from '@qd/web-user/panel/changes/index.ts';
import { FilesTabView } from '@qd/web-user/panel/files/FilesTabView.tsx';
import { SessionDrawerContextProvider } from '@qd/web-user/panel/session-drawer/index.ts';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { fakeRealtime } from '@qd/web-user/testing/fakeRealtime.ts';

const FILES = 5000;
const MEBIBYTE = 1024 * 1024;

const patchOf = (lines: readonly string[]) =>
  `@@ -0,0 +1,${lines.length} @@\n${lines.map((line) => `+${line}\n`).join('')}`;
const linesOf = (count: number) =>
  Array.from({ length: count }, (_, index) => `const tea${index} = '龙井';`);
/** They come first in the list. */
const PATCHES: Record<string, string> = {
  '0-short': patchOf(linesOf(10)),
  '0-long': patchOf(linesOf(50_000)),
  '0-wide': patchOf(['x'.repeat(MEBIBYTE)]),
};
const TEXTS: Record<string, string> = {
  'document.md': '- **Longjing** from `Hangzhou`\n',
};

/** Other records each time, as the service sends them: nothing is known of them yet. */
const changes = (): SessionDiffFile[] =>
  Array.from({ length: FILES }, (_, index) => {
    const path = Object.keys(PATCHES)[index] ?? `src/${index}.ts`;
    return { path, status: 'modified', patch: PATCHES[path] ?? PATCHES['0-short'] };
  });
const entries = Object.keys(TEXTS).map((path): ProjectFileEntry => ({
  path,
  name: path,
  type: 'file',
}));
const contents = Object.fromEntries(
  Object.entries(TEXTS).map(([path, text]) => [path, btoa(text.repeat(MEBIBYTE / text.length))]),
);

const answers: Record<string, (request: { path?: string }) => object> = {
  'project.SessionDiff': () => ({ files: changes() }),
  'project.ListFiles': () => ({ entries }),
  'project.ReadFile': ({ path = '' }) => ({ content_base64: contents[path], mime: 'text/plain' }),
};
const call = async (operation: string, request: object) => answers[operation]?.(request) ?? {};
const services = { call, socket: () => fakeRealtime() } as unknown as Services;
const platform = fakePlatform();
const app = createAppServices(services, platform);
const context = {
  ...{ sessionId: 's1', projectName: 'shop', refreshKey: 0 },
  sess: { session_id: 's1', project_id: 'p1', state: 'idle', revision: 1, last_seq: 0 } as const,
  agents: { face: () => ({}), render: () => null, items: () => [] },
  serverOpen: { takeover: false, n: 0 },
  ask: { why: 'busy' },
  ...{ hide() {}, showChanges() {}, onClosePreview() {} },
};

let root: Root | undefined;
function draw(View: ComponentType<DrawerTabProps>): void {
  root?.unmount();
  root = createRoot(document.getElementById('root')!);
  root.render(
    <PlatformProvider platform={platform}>
      <AppServicesProvider value={app}>
        <FilesProvider call={app.api.call}>
          <MemoryRouter>
            <SessionDrawerContextProvider value={context}>
              <View sessionId="s1" tabId="t1" params={{}} active />
            </SessionDrawerContextProvider>
          </MemoryRouter>
        </FilesProvider>
      </AppServicesProvider>
    </PlatformProvider>,
  );
}

const nextTask = () => new Promise((resolve) => void setTimeout(resolve));

/** How long it takes until something is there and has its place in the page. */
async function timeUntil(selector: string, begin: () => void): Promise<number> {
  const startMs = performance.now();
  begin();
  while (!document.querySelector(selector)) {
    if (performance.now() - startMs > 10_000) throw new Error(`Nothing matches ${selector}`);
    await nextTask();
  }
  document.body.getBoundingClientRect();
  const ms = performance.now() - startMs;
  await new Promise((resolve) => void setTimeout(resolve, 100));
  return ms;
}

const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

async function openPatch(path: string): Promise<number> {
  const row = `[data-path="${path}"]`;
  const ms = await timeUntil(`${row} .code-box`, () => press(`${row} button`));
  press(`${row} button`);
  return ms;
}

const bench = {
  async changes() {
    const list = await timeUntil('[data-path]', () => draw(ChangesView));
    return { list, long: await openPatch('0-long'), wide: await openPatch('0-wide') };
  },
  async files() {
    await timeUntil('[data-path]', () => draw(FilesTabView));
    const open = (path: string) =>
      timeUntil(`.code-box[aria-label="${path}"]`, () => press(`[data-path="${path}"]`));
    return { document: await open('document.md') };
  },
};

declare global {
  interface Window {
    changesBench: typeof bench;
  }
}
window.changesBench = bench;
