import path from 'node:path';
import { startHost } from '@qd/desktop/main/host.ts';
import { createBrowserShell } from '@qd/shell/browser/browserShell.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import { controlPages, type RemoteContext, serveTest, tellTest } from '../remote-app/serve.ts';
import type { OwnUpdates } from './ownUpdates.ts';

export interface AppContext extends RemoteContext {
  /** What the system browser was to open. */
  opened: string[];
  windows: AppWindow[];
}

// The desktop app on data of the test's own; without a screen, unless it is told to show itself.
const [userData = '', shown] = process.argv.slice(2);
const updates: OwnUpdates | null = JSON.parse(process.env.QD_TEST_UPDATES ?? 'null');
const distDir = path.join(import.meta.dirname, '../../apps/desktop/dist');
const { control, onConnection } = controlPages();
const opened: string[] = [];
const windows: AppWindow[] = [];

const shell = createBrowserShell({
  appId: 'example.tolvenar.desktop-test',
  name: 'Desktop test',
  version: updates?.installed.version ?? '1.2.3',
  packaged: false,
  icon: path.join(distDir, 'icon.png'),
  isHeadless: shown !== 'shown',
  patienceMs: 200_000,
  onConnection,
});
shell.app.paths.userData = userData;
shell.system.openExternal = async (url) => void opened.push(url);
const { openWindow } = shell;
shell.openWindow = (options) => {
  const window = openWindow(options);
  windows.push(window);
  return window;
};
shell.app.on('page-created', (page) => {
  if (page.kind === 'window') page.on('load-finished', () => tellTest({ type: 'loaded' }));
});

serveTest<AppContext>({ shell, control, opened, windows });
const { createUpdatingServices } = updates ? await import('./ownUpdates.ts') : {};
startHost({
  shell,
  distDir,
  createLocalServices: createUpdatingServices && ((deps) => createUpdatingServices(deps, updates!)),
});
