import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import { IPC_EVENT_CHANNELS, IPC_INVOKE_CHANNELS } from '@qd/core/ipc/channels.ts';
import type { ShellBridge } from '@qd/shell/bridge.ts';
import { GRANT_FILE_CHANNEL } from '../main/ipc/internal-ipc.ts';
import { cleanIpcError } from './ipc-error.ts';

/** As much of the way to the host as the interface gets: the listed channels, one argument each. */
export function createDesktopBridge(shell: ShellBridge): DesktopBridge {
  const requests: ReadonlySet<string> = new Set(IPC_INVOKE_CHANNELS);
  const events: ReadonlySet<string> = new Set(IPC_EVENT_CHANNELS);

  return {
    async invoke(channel, ...args) {
      if (!requests.has(channel)) throw new Error(`IPC 通道不在白名单：${channel}`);
      try {
        // Cut, not indexed: the host tells no argument from an empty one.
        return (await shell.invoke(channel, ...args.slice(0, 1))) as never;
      } catch (error) {
        throw cleanIpcError(error);
      }
    },
    on(channel, listener) {
      if (!events.has(channel)) throw new Error(`IPC 事件不在白名单：${channel}`);
      return shell.on(channel, (payload) => listener(payload as never));
    },
    async pathForFile(file) {
      const path = await shell.pathForFile(file).catch(() => '');
      // The host holds any request that names the path until this is through.
      if (path !== '') shell.invoke(GRANT_FILE_CHANNEL, { path }).catch(() => {});
      return path;
    },
  };
}
