import type { DesktopBridge, HostCallArgs } from '@qd/core/ipc/calls.ts';
import type { InvokeChannel } from '@qd/core/ipc/channels.ts';
import { messageOf } from '@qd/core/messageOf.ts';

export type Log = (line: string) => void;

/** Resolves to whether the host did it; never fails. */
export type SendToHost = <C extends InvokeChannel>(
  channel: C,
  ...args: HostCallArgs<C>
) => Promise<boolean>;

/** For requests whose answer nobody waits for. Their failures are logged. */
export function createHostSender(bridge: DesktopBridge, log: Log = warn): SendToHost {
  return async (channel, ...args) => {
    try {
      await bridge.invoke(channel, ...args);
      return true;
    } catch (error) {
      log(`[desktop] ${channel} 失败：${messageOf(error)}`);
      return false;
    }
  };
}

export function warn(line: string): void {
  console.warn(line);
}
