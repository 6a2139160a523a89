import { EventEmitter } from 'node:events';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { watchProcess, watchWebContents } from './crashWatch.ts';

let lines: string[];
const log = (message: string): void => void lines.push(message);
beforeEach(() => {
  lines = [];
});

it('logs crashes of the host and its child processes', () => {
  const print = vi.spyOn(console, 'error').mockReturnValue();
  const process = new EventEmitter();
  const { app } = createFakeShell();
  watchProcess({ process: process as NodeJS.Process, app, log });
  const error = Object.assign(new Error('broken'), { stack: 'Error: broken\n  at a (a.ts:1)' });

  process.emit('uncaughtExceptionMonitor', error, 'uncaughtException');
  process.emit('unhandledRejection', 'token=abc');
  app.emit('child-gone', { type: 'gpu', name: 'GPU', reason: 'crashed', exitCode: 5 });
  app.emit('child-gone', { type: 'utility', reason: 'clean-exit', exitCode: 0 });

  expect(lines).toEqual([
    '[crash] 主进程未捕获异常（uncaughtException）：Error: broken ⏎ at a (a.ts:1)',
    '[crash] 主进程未处理的 Promise 拒绝：token=abc',
    '[crash] 子进程退出 type=gpu name=GPU reason=crashed exitCode=5',
  ]);
  expect(print).toHaveBeenCalledWith('Unhandled promise rejection:', "'token=***");
});

it('logs what happens to a page, naming only origins unless told otherwise', async () => {
  const shell = createFakeShell();
  await shell.app.whenReady();
  const { page } = shell.openWindow({ partition: 'qd-browse', width: 1, height: 1 });
  watchWebContents(page, 'preview:external', log);
  watchWebContents(page, 'main', log, true);
  const failure = { code: -105, text: 'ERR_NAME_NOT_RESOLVED', url: 'https://a.test/secret' };

  page.emit('load-failed', { ...failure, isMainFrame: true });
  page.emit('load-failed', { ...failure, isMainFrame: false });
  page.emit('load-failed', { ...failure, code: -3, isMainFrame: true });
  const loads = lines.splice(0);
  page.crash();
  page.emit('unresponsive');
  page.emit('bridge-error', new TypeError('no bridge'));

  expect(loads).toEqual([
    '[load] preview:external 加载失败 code=-105 ERR_NAME_NOT_RESOLVED url=https://a.test',
    '[load] main 加载失败 code=-105 ERR_NAME_NOT_RESOLVED url=https://a.test/secret',
  ]);
  expect(lines.filter((line) => line.includes(' main '))).toEqual([
    '[crash] main 渲染进程退出 reason=crashed exitCode=139',
    '[crash] main 页面无响应',
    '[crash] main preload 出错：TypeError: no bridge',
  ]);
});
