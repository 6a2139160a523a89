import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { findEngine } from '@qd/shell/browser/engine/findBrowser.ts';
import { hasMessageBus, startLinuxDesktop } from '@qd/shell/testing/linuxDesktop.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { refusingBrowser } from './shell-app/refusingBrowser.ts';
import { startShellApp } from './shell-app/start.ts';

// What the runtime does on systems that the tests don't run on.

/** Has the host take this system for another one. */
const pretend = (platform: NodeJS.Platform) => {
  const script = `Object.defineProperty(process,'platform',{value:'${platform}'})`;
  const NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(script)}`;
  return { NODE_OPTIONS, CHROMIUM: findEngine() };
};

async function makeFolder(): Promise<string> {
  const folder = await mkdtemp(path.join(tmpdir(), 'qd-systems-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  return folder;
}

it.skipIf(process.platform !== 'linux' || !hasMessageBus()).each([
  { platform: 'darwin', hasViews: true },
  { platform: 'win32', hasViews: false },
] as const)(
  'lets the browser notify on $platform, and hears the click (previews: $hasViews)',
  async ({ platform, hasViews }) => {
    const desktop = await startLinuxDesktop();
    onTestFinished(desktop.close);
    const userData = await makeFolder();
    const env = { DBUS_SESSION_BUS_ADDRESS: desktop.address, ...pretend(platform) };
    if (!hasViews) Object.assign(env, await refusingBrowser(userData));
    const app = await startShellApp({ userData, env });
    onTestFinished(app.stop);
    await app.run(async ({ shell, notes }) => {
      if (!(await shell.system.notifications.supported)) throw new Error('Not supported.');
      const note = shell.system.notifications.create({ title: '完成', body: 'a < b' });
      notes.clicked = new Promise<void>((resolve) => note.on('click', resolve));
      await new Promise<void>((resolve, reject) => {
        note.on('show', resolve);
        note.on('failed', reject);
        note.show();
      });
    });
    await vi.waitFor(() => expect(desktop.shown).toMatchObject([{ title: '完成' }]));
    desktop.click(desktop.shown[0]!);
    await app.run(({ notes }) => notes.clicked);
  },
);

it('leaves Ctrl to text fields on macOS, where Command gives commands', async () => {
  const app = await startShellApp({ userData: await makeFolder(), env: pretend('darwin') });
  onTestFinished(app.stop);
  const left = await app.run(async ({ control }) => {
    const page = await control('https://bundle.invalid/');
    await page.send('Runtime.evaluate', {
      expression: `{
        window.left = [];
        addEventListener('keydown', (event) => setTimeout(() => {
          if (!event.defaultPrevented) left.push([event.ctrlKey, event.key]);
        }));
      }`,
    });
    for (const modifiers of [2, 4]) {
      const key = { key: 'e', code: 'KeyE', modifiers };
      await page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
    }
    const expression = 'new Promise((resolve) => setTimeout(resolve, 0, left))';
    const script = { expression, awaitPromise: true, returnByValue: true };
    return (await page.send('Runtime.evaluate', script)).result.value as unknown;
  });
  expect(left).toEqual([[true, 'e']]);
});

it('shows previews from a folder with letters outside ASCII, whatever the locale', async () => {
  const userData = path.join(await makeFolder(), 'Büro 项目');
  const app = await startShellApp({ userData, env: { LC_ALL: 'C' } });
  onTestFinished(app.stop);
  expect(await app.run(({ shell }) => shell.features.previewViews)).toBe(true);
});
