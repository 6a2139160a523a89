/*
 * Stands in for project folders in a build without them: calls that need the local program fail as
 * if it were not running.
 */
import type { TextPair } from '@qd/core/text.ts';
import { helperNotRunning } from './helper/error.ts';
import { tr } from './i18n.ts';
import type { HelperUserDeps, LocalProjectFolders } from './local-services.ts';

const texts = {
  noFolder: {
    zh: '这台电脑上没有记下这个项目的文件夹',
    en: 'This computer has no folder on record for this project.',
  },
} satisfies Record<string, TextPair>;

/** In this build no project lives in a folder of this computer. */
export function createLocalProjectFolders(_deps: HelperUserDeps): LocalProjectFolders {
  return {
    pick: noHelper,
    bind: noHelper,
    addExtra: noHelper,
    // Fails with a code and a readable text instead, because the folder is what is missing here.
    async reveal() {
      throw new Error(`NOT_FOUND: ${tr(texts.noFolder)}`);
    },
    pathHashes: noHelper,
  };
}

/**
 * Being async, it rejects its promise and does not throw at the caller.
 */
async function noHelper(): Promise<never> {
  throw helperNotRunning();
}
