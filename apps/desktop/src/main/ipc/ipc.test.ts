import type { HostHandlers } from '@qd/core/ipc/calls.ts';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { fakeFrame, type FakePage } from '@qd/shell/testing/fakePage.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { emit, registerGrantFile, registerIpc } from './ipc.ts';
import { isTrustedOrigin } from '../page/trustedOrigin.ts';

let lines: string[];
let page: FakePage;
let view: FakePage;
let granted: string[];
const confirm = vi.fn<HostHandlers['dialog:confirm']>();
const host = {
  trusted: () => (page.destroyed ? null : page),
  trustedOrigin: (url: string) => isTrustedOrigin(url),
};

beforeEach(async () => {
  const shell = createFakeShell();
  await shell.app.whenReady();
  const window = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  page = window.page;
  view = window.addView({ partition: 'qd-browse' }).page as FakePage;
  lines = [];
  granted = [];
  const options = { shell, host, log: (line: string) => lines.push(line) };
  registerIpc(options, { 'dialog:confirm': confirm } as Partial<HostHandlers> as HostHandlers);
  registerGrantFile(options, { grant: async (path) => void granted.push(path) });
});

const interfaceFrame = fakeFrame('app://bundle/index.html');

it('answers the interface in the main window alone, whatever address others show', async () => {
  const refusal = 'IPC 来源不可信：dialog:confirm';
  const call = (caller: FakePage, url: string | null) =>
    caller.invokeFrom(url === null ? null : fakeFrame(url), 'dialog:confirm', { message: '' });

  await expect(call(view, 'app://bundle/index.html')).rejects.toThrow(refusal);
  await expect(call(page, 'app://bundle/api/v1/x')).rejects.toThrow(refusal);
  await expect(call(page, null)).rejects.toThrow(refusal);
  expect(confirm).not.toHaveBeenCalled();
  expect(lines.slice(1)).toEqual([
    '[ipc] 拒绝：来源不可信 channel=dialog:confirm frame=app://bundle/api/v1/x',
    '[ipc] 拒绝：来源不可信 channel=dialog:confirm frame=无',
  ]);
});

it('logs why it refuses an argument', async () => {
  const calling = page.invokeFrom(interfaceFrame, 'dialog:confirm', { message: 1 });
  const message = 'message：应为不超过 2000 字的字符串';
  await expect(calling).rejects.toThrow(`IPC 参数不合法（dialog:confirm）：${message}`);
  expect(lines).toEqual([`[ipc] 拒绝：参数不合法 channel=dialog:confirm ${message}`]);
});

it('hands a handler’s failure on as it is, and logs 20 a minute', async () => {
  confirm.mockRejectedValue(new RangeError('CANCELLED: 已取消'));
  for (let call = 0; call < 21; call += 1) {
    const calling = page.invokeFrom(interfaceFrame, 'dialog:confirm', { message: '' });
    await expect(calling).rejects.toThrow(/^CANCELLED: 已取消$/);
  }
  const line = '[ipc] dialog:confirm 失败：RangeError: CANCELLED: 已取消';
  expect(lines).toEqual(Array(20).fill(line));
});

it('grants only files that the user has handed to the page', async () => {
  const grantFile = (caller: FakePage, path: unknown) =>
    caller.invokeFrom(interfaceFrame, 'files:grantFile', { path });
  page.receivePath('/home/user/photo.png');
  page.receivePath('photo.png');

  await expect(grantFile(view, '/home/user/photo.png')).rejects.toThrow('IPC 来源不可信');
  await expect(grantFile(page, '/home/user/.ssh/id_ed25519')).rejects.toThrow('路径不合法');
  await expect(grantFile(page, 'photo.png')).rejects.toThrow('路径不合法');
  await expect(grantFile(page, undefined)).rejects.toThrow('路径不合法');
  await grantFile(page, '/home/user/photo.png');
  expect(granted).toEqual(['/home/user/photo.png']);
});

it('tells the interface of events, and nobody else', () => {
  emit(host, 'app:openRoute', { route: '/new' });
  expect(page.sent).toEqual([{ channel: 'app:openRoute', payload: { route: '/new' } }]);
  expect(view.sent).toEqual([]);
  emit({ ...host, trusted: () => null }, 'app:openRoute', { route: '/new' });
});
