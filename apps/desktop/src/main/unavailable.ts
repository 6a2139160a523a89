import { ErrorCodeMeta } from '@qd/contracts/common.ts';
import type { UploadResult } from '@qd/core/ipc/records.ts';
import type { TextPair } from '@qd/core/text.ts';
import { tr } from './i18n.ts';
import type { LocalServices } from './local-services.ts';

const texts = {
  noUpdate: { zh: '没有可下载的更新', en: 'No update to download.' },
  notDownloaded: { zh: '更新还没下载完', en: 'The update hasn’t finished downloading.' },
  noFolder: {
    zh: '这台电脑上没有记下这个项目的文件夹',
    en: 'This computer has no folder on record for this project.',
  },
} satisfies Record<string, TextPair>;

/**
 * The services of a build that ships neither the local execution program nor updates: each says so,
 * in the words of the real one when it lacks what it needs.
 */
export const unavailableServices: LocalServices = {
  helper: {
    start() {},
    status: () => ({ state: 'unavailable' }),
    request: noHelper,
    // Looks for the program again, and finds none.
    async restart() {},
    reconnectExec() {},
    authChanged() {},
    async stop() {},
  },
  // No method does anything: the program's absence is the answer to all of them.
  checkHelperRequest: () => ({ ok: true }),
  helperConfirm: {
    check: async (_method, params) => params,
    failed() {},
    observe() {},
  },
  updates: {
    status: () => ({ state: 'idle' }),
    check: async () => ({ state: 'not-available' }),
    scheduledCheck: async () => ({ state: 'idle' }),
    async download() {
      throw new Error(tr(texts.noUpdate));
    },
    prefsChanged() {},
    install() {
      throw new Error(tr(texts.notDownloaded));
    },
    installPending: () => false,
    installNow() {},
    waitingForTasks() {},
    cancelPendingInstall() {},
  },
  uploader: { upload: noUpload, uploadBytes: noUpload, cancel() {}, cancelAll() {} },
  attachCopier: {
    copy: async () => ({ ok: false, reason: 'not_here' }),
    cancel() {},
    cancelAll() {},
  },
  localImporter: {
    prepare: noHelper,
    pack: noHelper,
    async upload() {
      throw new Error('NOT_FOUND: 临时文件已过期，请重新导入');
    },
    discard() {},
    async discardAll() {},
    async sweep() {},
  },
  authorizeFolder: noHelper,
  localProjectFolders: {
    pick: noHelper,
    bind: noHelper,
    addExtra: noHelper,
    async reveal() {
      throw new Error(`NOT_FOUND: ${tr(texts.noFolder)}`);
    },
    pathHashes: noHelper,
  },
};

async function noHelper(): Promise<never> {
  throw new Error('HELPER_UNAVAILABLE: helper 没有在运行');
}

/** As the service refuses what it doesn't offer. */
async function noUpload(): Promise<UploadResult> {
  const { http, hint } = ErrorCodeMeta.NOT_IMPLEMENTED;
  const body = { code: 'NOT_IMPLEMENTED', message: hint };
  return { ok: false, failure: { httpStatus: http, body } };
}
