import { helperNotRunning } from './helper/error.ts';
import type { HelperUserDeps, LocalImporter } from './local-services.ts';

/** This build can't read the sessions of other tools, so nothing is ever staged. */
export function createLocalImporter(_deps: HelperUserDeps): LocalImporter {
  return {
    prepare: noHelper,
    pack: noHelper,
    async upload() {
      throw new Error('NOT_FOUND: 临时文件已过期，请重新导入');
    },
    discard() {},
    async discardAll() {},
    async sweep() {},
  };
}

async function noHelper(): Promise<never> {
  throw helperNotRunning();
}
