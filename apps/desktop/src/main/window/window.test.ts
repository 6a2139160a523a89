/*
 * Checks the main window's rules on a fake shell: when it shows, where its page and the embedded
 * frames may go, and who may use permissions or download. openMainWindow creates the window and
 * finishes its first load, then hands out the fakes. The tests drive these as a page would and
 * read the outcome from the returned verdicts, the shell's recorded calls and the log lines.
 */
import type { Frame } from '@qd/shell/page.ts';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { fakeFrame } from '@qd/shell/testing/fakePage.ts';
import { expect, it } from 'vitest';
import type { TestMode } from '../config.ts';
import { createMainWindow } from './window.ts';

const site = { apiBase: 'https://api.test/', previewDomain: 'previews.test' };
const testPage: TestMode = {
  url: 'http://localhost:5173/test.html',
  size: { width: 800, height: 500 },
  helperMock: false,
};

/**
 * Without a test mode the window loads the packaged interface. The shell's calls are filtered anew
 * on each call of opened, so it can be read after the navigations.
 */
async function openMainWindow(test: TestMode | null = null) {
  const shell = createFakeShell();
  await shell.app.whenReady();
  const lines: string[] = [];
  const log = (line: string): void => void lines.push(line);
  createMainWindow({ shell, site, bridgeScript: '/dist/bridge.js', test, log });
  await Promise.resolve();
  const window = shell.windows[0]!;
  window.page.finishLoad();
  const partition = shell.partition('persist:main');
  const opened = () => shell.calls.filter((call) => call.startsWith('openExternal'));
  return { shell, window, page: window.page, partition, lines, opened };
}

it('shows the interface once it has drawn', async () => {
  const { shell, window, page } = await openMainWindow();
  expect(page.url).toBe('app://bundle/index.html');
  // A finished load isn't enough: the window waits for 'ready-to-show', which becomeReady brings
  // about below.
  expect(shell.calls).not.toContain('window.show');
  window.becomeReady();
  expect(shell.calls).toContain('window.show');
});

it('keeps the test page’s window hidden, at full speed and of the size asked for', async () => {
  const { shell, window, page } = await openMainWindow(testPage);
  window.becomeReady();
  expect(page.url).toBe(testPage.url);
  expect(shell.calls).not.toContain('window.show');
  expect(page.throttled).toBe(false);
  // The test's size is spread after the default 1280 by 820 and so replaces it.
  expect(window.options).toMatchObject(testPage.size!);
  // In test mode the test page's own origin counts as trusted, so another path on it is no way
  // out.
  expect(page.navigate('http://localhost:5173/other')).toBe(true);
});

it('hands the way out of the interface to the system browser', async () => {
  const { shell, page, opened } = await openMainWindow();
  // Makes openExternal fail. guardPage catches the rejection and logs it, so the verdicts below
  // stay the same without a browser.
  shell.system.openError = new Error('There is no browser.');

  expect(page.navigate('https://example.test/a')).toBe(false);
  // Two separate judgements: the page may not go there, and the address isn't fit for the system
  // browser either, so nothing opens.
  expect(page.navigate('file:///etc/passwd')).toBe(false);
  // Sharing the interface's scheme and host doesn't suffice. This path is refused, while the entry
  // page with a query passes.
  expect(page.navigate('app://bundle/api/v1/x')).toBe(false);
  expect(page.navigate('app://bundle/index.html?again')).toBe(true);
  page.requestWindow('https://example.test/b', 'app://bundle/index.html');
  // Comes right after the first request. The policy is given the time of each, and this one isn't
  // opened.
  page.requestWindow('https://example.test/c', 'app://bundle/index.html');

  expect(opened()).toEqual([
    'openExternal https://example.test/a',
    'openExternal https://example.test/b',
  ]);
  expect(shell.windows).toHaveLength(1);
});

it('keeps embedded frames on previews, and leaves alone what these embed', async () => {
  const { page, lines, opened } = await openMainWindow();
  // The depth decides. The preview's parent is the main frame, which has no parent, so its
  // navigation is judged; the inner frame has a grandparent and is left alone.
  const preview = fakeFrame('https://80-a.previews.test/', page.mainFrame);
  const inner = fakeFrame('https://80-a.previews.test/ad', preview);

  expect(page.navigate('https://443-b.previews.test/', preview)).toBe(true);
  expect(page.navigate('about:blank', preview)).toBe(true);
  expect(page.navigate('https://example.test/secret', inner)).toBe(true);
  expect(page.navigate('https://example.test/secret', preview)).toBe(false);
  // The log names the origin without the path, so the '/secret' of the blocked address stays out
  // of it. A blocked frame isn't handed to the browser either.
  expect(lines).toEqual(['[window] 拦下 iframe 导航：https://example.test']);
  expect(opened()).toEqual([]);
});

it('grants the interface the clipboard for writing, and nobody anything else', async () => {
  const { partition } = await openMainWindow();
  const url = 'app://bundle/index.html';
  const write = 'clipboard-sanitized-write';
  const isMainFrame = true;

  expect(partition.mayUse(write, { url, isMainFrame })).toBe(true);
  // The address is the interface's own, but permission also needs the main frame.
  expect(partition.mayUse(write, { url, isMainFrame: false })).toBe(false);
  expect(partition.mayUse(write, { url: 'https://a.test/', isMainFrame })).toBe(false);
  expect(partition.mayUse('clipboard-read', { url, isMainFrame })).toBe(false);
  expect(partition.mayUse('notifications', { url, isMainFrame })).toBe(false);
});

it('lets the interface alone download', async () => {
  const { partition, lines } = await openMainWindow();
  const main = fakeFrame('app://bundle/index.html');
  const preview = fakeFrame('https://80-a.previews.test/', main);
  const mayDownload = (initiatorOrigin: string, frame: Frame | null) =>
    partition.mayDownload({ url: 'https://a.test/file', initiatorOrigin, frame });

  expect(mayDownload('app://bundle', main)).toBe(true);
  // The initiator is right here, but the frame has a parent, and that alone refuses the download.
  expect(mayDownload('app://bundle', preview)).toBe(false);
  expect(mayDownload('null', main)).toBe(false);
  // A missing frame passes the check for a parent, so the empty origin is what refuses this one.
  expect(mayDownload('', null)).toBe(false);
  expect(lines).toEqual([
    '[window] 拦下内嵌页面的下载：发起源 app://bundle，frame https://80-a.previews.test',
    '[window] 拦下内嵌页面的下载：发起源 null，frame app://bundle',
    '[window] 拦下内嵌页面的下载：发起源 （空），frame （无）',
  ]);
});
