/*
 * Checks what the desktop ports pass on to a fake host: clamped badge counts, preview moves
 * gathered per frame, logged failures of unawaited requests, and the choice between framed and
 * native previews. Frames are run by hand, so the tests decide when gathered moves go out.
 */
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import type { NativePreviewHost } from '@qd/core/platform/ports.ts';
import { expect, it, vi } from 'vitest';
import { createDesktopPorts } from './desktop-ports.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

it.each([
  { count: 100_000, sent: 99_999 },
  { count: -3, sent: 0 },
  { count: 2.7, sent: 2 },
  { count: Number.NaN, sent: 0 },
  { count: Infinity, sent: 0 },
])('shows a count of $count as $sent', ({ count, sent }) => {
  const bridge = createFakeBridge();
  createDesktopPorts(bridge).notify.setBadge(count);
  expect(bridge.calls).toEqual([['notify:setBadge', { count: sent }]]);
});

it('moves each preview once a frame, and none that has gone away since', async () => {
  // Collects the scheduled callbacks instead of running them.
  const frames: (() => void)[] = [];
  const bridge = createFakeBridge();
  const ports = createDesktopPorts(bridge, { schedule: (run) => frames.push(run) });
  const previews = ports.previewHost as NativePreviewHost;
  const at = (x: number) => ({ x, y: 0, width: 9, height: 9 });

  // Only the last of the three positions, x = 3, should reach the host.
  for (const x of [1, 2, 3]) previews.setBounds('a', at(x));
  previews.setBounds('b', at(4));
  previews.setBounds('gone', at(5));
  previews.hide('gone');
  // Six calls for three tabs have asked for just one frame.
  expect(frames.length).toBe(1);
  frames[0]!();
  expect(bridge.callsOf('preview:setBounds')).toEqual([
    { tabId: 'a', bounds: at(3) },
    { tabId: 'b', bounds: at(4) },
  ]);

  // Once a frame has run, the next move must ask for a new one, or later moves would never be
  // sent.
  previews.setBounds('a', at(6));
  expect(frames.length).toBe(2);
});

it('only logs the failure of a request that nobody waits for', async () => {
  const log = vi.fn();
  const bridge = createFakeBridge({
    'window:close'() {
      throw new Error('主窗口不存在');
    },
  });
  // `close` returns nothing, so the failure can show up only in the log.
  createDesktopPorts(bridge, { log }).window.close();
  await settlePromises();
  expect(log.mock.calls).toEqual([['[desktop] window:close 失败：主窗口不存在']]);
});

it('opens links in the app only when it knows the site', () => {
  const embed = { apiBase: 'https://api.tolvenar.test', previewDomain: 'preview.test' };
  const withSite = createDesktopPorts(createFakeBridge(), { embed }).previewHost;
  const urls = [
    'https://3000-a.preview.test/',
    'https://example.test/',
    'https://api.tolvenar.test',
  ];
  // The preview address is framed, the foreign one gets a native view, and the API's own address
  // gets neither.
  expect(urls.map((url) => withSite.embeddable?.(url))).toEqual([true, true, false]);
  expect(urls.map((url) => withSite.nativeFor?.(url))).toEqual([false, true, false]);

  expect(createDesktopPorts(createFakeBridge()).previewHost.embeddable).toBeUndefined();

  // With no native views, only the preview address can still open in the app.
  const withoutViews = createDesktopPorts(createFakeBridge(), { embed, previewViews: false });
  const framed = urls.map((url) => withoutViews.previewHost.embeddable?.(url));
  expect(framed).toEqual([true, false, false]);
});
