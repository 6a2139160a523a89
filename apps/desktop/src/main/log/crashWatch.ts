import { inspect } from 'node:util';
import type { AppEvents } from '@qd/shell/app.ts';
import type { EventSource } from '@qd/shell/events.ts';
import { LOAD_ABORTED, type Page } from '@qd/shell/page.ts';
import type { Log } from './fileLog.ts';
import { scrubLog } from './redact.ts';
import { errSummary, originForLog, stackTop } from './summary.ts';

export interface ProcessWatchOptions {
  process: Pick<NodeJS.Process, 'on'>;
  app: EventSource<AppEvents>;
  log: Log;
}

const CLEAN_EXIT = 'clean-exit';

/** Logs what goes wrong in the host and its child processes. The runtime keeps the host alive. */
export function watchProcess({ process, app, log }: ProcessWatchOptions): void {
  process.on('uncaughtExceptionMonitor', (error, origin) => {
    log(`[crash] 主进程未捕获异常（${origin}）：${errSummary(error)}${stackTop(error)}`);
  });
  // Having a listener, Node goes on.
  process.on('unhandledRejection', (reason) => {
    console.error('Unhandled promise rejection:', scrubLog(inspect(reason)));
    log(`[crash] 主进程未处理的 Promise 拒绝：${errSummary(reason)}${stackTop(reason, 8)}`);
  });
  app.on('child-gone', ({ type, service, name, reason, exitCode }) => {
    if (reason === CLEAN_EXIT) return;
    const names = (service ? ` service=${service}` : '') + (name ? ` name=${name}` : '');
    log(`[crash] 子进程退出 type=${type}${names} reason=${reason} exitCode=${exitCode}`);
  });
}

/** Logs a page's crashes, hangs and failed loads; whole addresses only with `fullUrl`. */
export function watchWebContents(page: Page, label: string, log: Log, fullUrl = false): void {
  page.on('renderer-gone', ({ reason, exitCode }) => {
    if (reason === CLEAN_EXIT) return;
    log(`[crash] ${label} 渲染进程退出 reason=${reason} exitCode=${exitCode}`);
  });
  page.on('unresponsive', () => log(`[crash] ${label} 页面无响应`));
  page.on('responsive', () => log(`[crash] ${label} 页面恢复响应`));
  page.on('load-failed', ({ code, text, url, isMainFrame }) => {
    if (!isMainFrame || code === LOAD_ABORTED) return;
    const address = fullUrl ? url : originForLog(url);
    log(`[load] ${label} 加载失败 code=${code} ${text} url=${address}`);
  });
  page.on('bridge-error', (error) => log(`[crash] ${label} preload 出错：${errSummary(error)}`));
}
