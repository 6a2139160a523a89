import { isRecord } from '@qd/core/json.ts';
import type { Log } from '../log/fileLog.ts';
import { isRecent } from '../recent.ts';
import { briefError } from './error.ts';
import type { HelperRun } from './run.ts';

export type ReconnectReason = 'resume' | 'unlock' | 'token_recovered';

const EXEC_RECONNECT_THROTTLE_MS = 60_000;

/**
 * Has the program open its channel to the service anew, where the old one is likely to be dead. The
 * user may wake and unlock the computer many times a minute.
 */
export function createExecReconnect(log: Log) {
  let lastMs = -Infinity;

  return (reason: ReconnectReason, run: HelperRun | { notReady: string }): void => {
    const skip = (why: string): void => log(`[helper] 跳过自动重连执行通道：${reason}（${why}）`);
    if ('notReady' in run) return skip(`helper ${run.notReady}`);

    if (reason !== 'token_recovered' && isRecent(lastMs, EXEC_RECONNECT_THROTTLE_MS)) {
      return skip(`距上次 ${Math.round((Date.now() - lastMs) / 1000)} 秒，节流`);
    }
    lastMs = Date.now();
    log(`[helper] 自动重连执行通道：${reason}`);
    run.request('local_exec.reconnect', {}).then(
      (answer) => {
        const { kicked, started } = isRecord(answer) ? answer : {};
        const [woken, rebuilt] = [kicked, started].map((count) =>
          typeof count === 'number' ? count : '?',
        );
        log(`[helper] 自动重连执行通道完成：${reason}（叫醒 ${woken}，重建 ${rebuilt}）`);
      },
      (error: unknown) => log(`[helper] 自动重连执行通道失败：${briefError(error)}`),
    );
  };
}
