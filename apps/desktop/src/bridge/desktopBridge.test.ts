import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { ShellBridge } from '@qd/shell/bridge.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { createDesktopBridge } from './desktopBridge.ts';

const shell = {
  invoke: vi.fn<ShellBridge['invoke']>(),
  on: vi.fn<ShellBridge['on']>(),
  pathForFile: vi.fn<ShellBridge['pathForFile']>(),
  expose: vi.fn<ShellBridge['expose']>(),
};
const bridge = createDesktopBridge(shell);
/** As a script calls it that knows nothing of types. */
const invoke = bridge.invoke as (channel: string, ...args: unknown[]) => Promise<unknown>;
const on = bridge.on as (channel: string, listener: () => void) => () => void;

beforeEach(() => {
  vi.resetAllMocks();
  shell.invoke.mockResolvedValue('answer');
});

it('sends one argument at most, and none when there was none', async () => {
  expect(await invoke('auth:getToken')).toBe('answer');
  await invoke('auth:getToken', null);
  await invoke('auth:getToken', {}, 'more');
  expect(shell.invoke.mock.calls).toEqual([
    ['auth:getToken'],
    ['auth:getToken', null],
    ['auth:getToken', {}],
  ]);
});

it('lets no name pass that isn’t listed', async () => {
  await expect(invoke('files:grantFile', { path: '/' })).rejects.toThrow(
    'IPC 通道不在白名单：files:grantFile',
  );
  await expect(invoke('window:state')).rejects.toThrow('IPC 通道不在白名单：window:state');
  expect(() => on('auth:getToken', () => {})).toThrow('IPC 事件不在白名单：auth:getToken');
  expect(shell.invoke).not.toHaveBeenCalled();
  expect(shell.on).not.toHaveBeenCalled();
});

it('gives listeners the payload alone, until they are removed', () => {
  const listener = vi.fn<Parameters<DesktopBridge['on']>[1]>();
  const remove = vi.fn<() => void>();
  shell.on.mockReturnValue(remove);

  const removeOwn = bridge.on('window:state', listener);
  shell.on.mock.calls[0]![1]('payload');
  removeOwn();
  expect(listener.mock.calls).toEqual([['payload']]);
  expect(remove).toHaveBeenCalledOnce();
});

it('has a file granted before the page can name its path', async () => {
  shell.pathForFile.mockResolvedValue('/home/user/photo.png');
  shell.invoke.mockRejectedValue(new Error('路径不合法'));
  expect(await bridge.pathForFile!(new Blob())).toBe('/home/user/photo.png');
  expect(shell.invoke.mock.calls).toEqual([['files:grantFile', { path: '/home/user/photo.png' }]]);
});

it('has no path and grants nothing for a file that was made in memory', async () => {
  shell.pathForFile.mockResolvedValueOnce('').mockRejectedValueOnce(new Error('The page is gone.'));
  expect(await bridge.pathForFile!(new Blob())).toBe('');
  expect(await bridge.pathForFile!(new Blob())).toBe('');
  expect(shell.invoke).not.toHaveBeenCalled();
});
