import type { EventChannel, InvokeChannel } from '@qd/core/ipc/channels.ts';
import { IPC_INVOKE_CHANNELS } from '@qd/core/ipc/channels.ts';
import type { HostEvents, HostHandlers } from '@qd/core/ipc/calls.ts';
import { isRecord } from '@qd/core/json.ts';
import type { Page } from '@qd/shell/page.ts';
import type { CallSender, Shell } from '@qd/shell/shell.ts';
import type { Grants } from '../files/grants.ts';
import { GRANT_FILE_CHANNEL } from './internal-ipc.ts';
import type { Log } from '../log/fileLog.ts';
import { rateLimited } from '../log/limiter.ts';
import { errSummary } from '../log/summary.ts';
import { isAbsolutePath, validateArgs } from './validate.ts';

/** Whom the host answers and tells of events. */
export interface IpcHost {
  /** The main window's page while there is one. */
  trusted: () => Page | null;
  /** Whether an address belongs to the interface. */
  trustedOrigin: (url: string) => boolean;
}

export interface IpcOptions {
  shell: Pick<Shell, 'handle'>;
  host: IpcHost;
  log: Log;
}

/** `emit` to the one host, for those that need not know it. */
export type Emit = <Channel extends EventChannel>(
  channel: Channel,
  payload: HostEvents[Channel],
) => void;

/** Sends an event to the interface. Without a main window it is lost. */
export function emit<Channel extends EventChannel>(
  host: IpcHost,
  channel: Channel,
  payload: HostEvents[Channel],
): void {
  host.trusted()?.send(channel, payload);
}

/** Answers the interface's requests, after testing who asks and what for. */
export function registerIpc({ shell, host, log }: IpcOptions, handlers: HostHandlers): void {
  const logFailure = rateLimited(log, 'IPC 失败', 20, 200);

  for (const channel of IPC_INVOKE_CHANNELS) {
    const handler = handlers[channel] as (arg: unknown) => unknown;
    shell.handle(channel, async (sender, arg) => {
      checkSender({ host, log }, sender, channel);
      checkArgs(log, channel, arg);
      try {
        return await handler(arg);
      } catch (error) {
        logFailure(`[ipc] ${channel} 失败：${errSummary(error)}`);
        throw error;
      }
    });
  }
}

/**
 * Answers the bridge script, which has a file granted as soon as the page learns its path. Page
 * scripts could imitate that call, so the path must be one that the runtime itself has given out.
 */
export function registerGrantFile(
  { shell, host, log }: IpcOptions,
  { grant }: Pick<Grants, 'grant'>,
): void {
  shell.handle(GRANT_FILE_CHANNEL, async (sender, arg) => {
    checkSender({ host, log }, sender, GRANT_FILE_CHANNEL);
    const file = isRecord(arg) ? arg.path : undefined;
    if (!isAbsolutePath(file) || !sender.page.hasReceivedPath(file)) throw new Error('路径不合法');
    await grant(file);
  });
}

function checkSender(
  { host, log }: Pick<IpcOptions, 'host' | 'log'>,
  { page, frame }: CallSender,
  channel: string,
): void {
  if (page === host.trusted() && frame && host.trustedOrigin(frame.url)) return;
  log(`[ipc] 拒绝：来源不可信 channel=${channel} frame=${frame?.url ?? '无'}`);
  throw new Error(`IPC 来源不可信：${channel}`);
}

function checkArgs(log: Log, channel: InvokeChannel, arg: unknown): void {
  const message = validateArgs(channel, arg);
  if (message === null) return;
  log(`[ipc] 拒绝：参数不合法 channel=${channel} ${message}`);
  throw new Error(`IPC 参数不合法（${channel}）：${message}`);
}
