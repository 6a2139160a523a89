import { createEmitter } from '@qd/shell/emitter.ts';
import type { Log } from '../log/fileLog.ts';
import type { Updater, UpdaterEvents } from './updater.ts';

/** Offers a version that isn't there, so that a script can take pictures of each step. */
export function createTestUpdater(version: string, log: Log): Updater {
  const events = createEmitter<UpdaterEvents>();
  return {
    on: events.on,
    async check() {
      events.emit('checking');
      events.emit('found', { version, files: [{ sha512: 'test' }] });
    },
    async download() {
      for (const percent of [25, 60, 100]) events.emit('progress', { percent });
      events.emit('downloaded', { version });
    },
    quitAndInstall: () => log(`[test-updater] 安装 ${version}（测试模式不退出）`),
    cancelRestart() {},
  };
}
