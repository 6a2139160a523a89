/*
 * Builds a full set of local services that do nothing: status calls answer `idle` or
 * `unavailable`, commands return at once, and work that needs the helper fails as it does when
 * none is running. What a test passes in is spread last and replaces a whole service, not single
 * methods of it, so an own `helper` must bring all its methods.
 */
import { helperNotRunning } from '../helper/error.ts';
import type { LocalServices } from '../localServices.ts';

/** A computer on which nothing runs, with what a test puts in its place. */
export function fakeLocalServices(own: Partial<LocalServices> = {}): LocalServices {
  return {
    helper: {
      start() {},
      status: () => ({ state: 'unavailable' }),
      request: noHelper,
      async restart() {},
      reconnectExec() {},
      authChanged() {},
      async stop() {},
    },
    checkHelperRequest: () => ({ ok: true }),
    helperConfirm: { check: async (_method, params) => params, async failed() {}, observe() {} },
    updates: {
      status: () => ({ state: 'idle' }),
      check: async () => ({ state: 'idle' }),
      scheduledCheck: async () => ({ state: 'idle' }),
      async download() {},
      prefsChanged() {},
      install() {},
      installPending: () => false,
      installNow() {},
      waitingForTasks() {},
      cancelPendingInstall() {},
    },
    uploader: { upload: noHelper, uploadBytes: noHelper, cancel() {}, cancelAll() {} },
    attachCopier: { copy: noHelper, cancel() {}, cancelAll() {} },
    localImporter: {
      prepare: noHelper,
      pack: noHelper,
      upload: noHelper,
      discard() {},
      async discardAll() {},
      async sweep() {},
    },
    authorizeFolder: noHelper,
    localProjectFolders: {
      pick: noHelper,
      bind: noHelper,
      addExtra: noHelper,
      reveal: noHelper,
      pathHashes: noHelper,
    },
    ...own,
  };
}

/**
 * Being async, it rejects instead of throwing at the call. `never` lets it stand in for methods
 * with different results.
 */
async function noHelper(): Promise<never> {
  throw helperNotRunning();
}
