import type { PreviewEvent } from '@qd/core/ipc/records.ts';
import { createFakeShell, type FakeShell } from '@qd/shell/testing/fakeShell.ts';
import { fakeFrame } from '@qd/shell/testing/fakePage.ts';
import type { FakeView, FakeWindow } from '@qd/shell/testing/fakeWindow.ts';
import { beforeEach, expect, it } from 'vitest';
import { installFallbackGuard } from '../page/guards.ts';
import { createPreviewHost, toWindowRect, type PreviewHost } from './previewHost.ts';

const preview = 'https://3000-a.preview.test/';
const share = 'https://s-a.preview.test/';
const outside = 'https://outside.test/';
const bounds = { x: 0, y: 0, width: 100, height: 80 };

let shell: FakeShell;
let window: FakeWindow;
let events: PreviewEvent[];
let lines: string[];
let host: PreviewHost;

beforeEach(async () => {
  shell = createFakeShell();
  await shell.app.whenReady();
  events = [];
  lines = [];
  const log = (line: string): void => void lines.push(line);
  shell.app.on('page-created', (page) => installFallbackGuard(page, log));
  window = shell.openWindow({ partition: 'persist:main', width: 1280, height: 820 });
  host = createPreviewHost({
    shell,
    mainWindow: () => shell.windows[0] ?? null,
    emit: (event) => events.push(event),
    policy: { apiBase: 'https://api.test', previewDomain: 'preview.test' },
    onCreated: () => {},
    log,
  });
});

const loadCount = () => shell.calls.filter((call) => call.startsWith('page.load')).length;

/** Shows an address in a tab and lets it load, when it does. */
async function show(tabId: string, url = preview): Promise<FakeView> {
  const countBefore = loadCount();
  host.show(tabId, url, bounds);
  await Promise.resolve();
  const view = window.views.at(-1)!;
  if (loadCount() > countBefore) view.page.finishLoad();
  return view;
}

it('loads an address once, and again after a failure or a crash', async () => {
  const { page } = await show('a');
  await show('a');
  expect(loadCount()).toBe(1);
  await show('a', `${preview}?2`);
  page.crash();
  await show('a', `${preview}?2`);
  page.load('https://down.test/');
  await Promise.resolve();
  page.failLoad(-105, 'ERR_NAME_NOT_RESOLVED');
  await show('a', `${preview}?2`);

  expect(loadCount()).toBe(5);
  expect(events.map(({ type }) => type)).toEqual([
    'navigated',
    'navigated',
    'crashed',
    'navigated',
    'loadFailed',
    'navigated',
  ]);
});

it('says nothing of a load that another one replaces', async () => {
  host.show('a', preview, bounds);
  await Promise.resolve();
  host.show('a', `${preview}?2`, bounds);
  await Promise.resolve();
  expect(events).toEqual([]);
});

it('keeps previews and outside sites in partitions of their own', async () => {
  const { partition, page } = await show('a');
  expect(partition).toBe('qd-preview');
  shell.partition('qd-browse').userAgent = 'Chrome/156 Tolvenar Cloud/1.0.0 Safari/537';

  expect((await show('a', outside)).partition).toBe('qd-browse');
  expect(shell.partition('qd-browse').userAgent).toBe('Chrome/156 Safari/537');
  expect(window.views).toHaveLength(1);
  page.crash();
  expect(events.at(-1)).toEqual({ tabId: 'a', type: 'navigated', url: outside });
});

it('has six views at most and closes hidden ones first, then the one shown least recently', async () => {
  for (const tabId of ['a', 'b', 'c', 'd', 'e', 'f']) await show(tabId);
  await show('a');
  host.hide('d');
  events = [];

  await show('g');
  await expect(host.capture('d')).rejects.toThrow('预览不存在');
  await show('h');
  await expect(host.capture('b')).rejects.toThrow('预览不存在');
  expect(window.views).toHaveLength(6);
  expect(events.filter(({ type }) => type === 'crashed')).toEqual([
    { tabId: 'b', type: 'crashed' },
  ]);
});

it('guards each view’s navigations and hands the system browser what belongs there', async () => {
  const { page } = await show('a');
  const frame = fakeFrame(`${preview}frame`, page.mainFrame);
  expect(page.navigate(`${preview}next`)).toBe(true);
  expect(page.navigate(outside, frame)).toBe(true);
  expect(page.navigate('mailto:a@b.test', frame)).toBe(false);
  expect(page.navigate('file:///etc/passwd')).toBe(false);
  // Within a second of the next one, which so opens nothing.
  expect(page.navigate(share)).toBe(false);
  page.requestWindow(outside);

  expect(shell.calls.filter((call) => call.startsWith('openExternal'))).toEqual([
    `openExternal ${share}`,
  ]);
  expect(lines).toEqual([
    '[preview] 拦下预览视图子 frame 导航：null',
    '[preview] 拦下预览视图导航：null',
    '[preview] 拦下预览视图导航：https://s-a.preview.test',
  ]);
});

it('refuses what it can’t show', async () => {
  expect(() => host.show('a', share, bounds)).toThrow('预览地址不在允许范围内');
  window.close();
  await expect.poll(() => window.destroyed).toBe(true);
  expect(() => host.show('a', preview, bounds)).toThrow('主窗口不存在');
  // The failure has left no tab behind.
  expect(() => host.show('a', preview, bounds)).toThrow('主窗口不存在');
  for (const act of [host.hide, host.close]) act('a');
  host.setBounds('a', bounds);
});

it('captures a view as a data URL', async () => {
  (await show('a')).page.picture = new Uint8Array([1, 2, 3]);
  expect(await host.capture('a')).toBe('data:image/jpeg;base64,AQID');
});

it('closes every view and clears what the pages stored', async () => {
  await show('a');
  await show('b', outside);
  host.closeAll();
  await host.clearStorage();
  expect(window.views).toEqual([]);
  expect(['qd-preview', 'qd-browse'].map((name) => shell.partition(name).clearedTimes)).toEqual([
    1, 1,
  ]);
});

it.each([
  { rect: bounds, zoom: 1.25, result: { x: 0, y: 0, width: 125, height: 100 } },
  {
    rect: { x: -20_000, y: 1.4, width: -5, height: 1e9 },
    zoom: 0,
    result: { x: -16_384, y: 1, width: 0, height: 16_384 },
  },
])('places $rect at zoom $zoom', ({ rect, zoom, result }) => {
  expect(toWindowRect(rect, zoom)).toEqual(result);
});
