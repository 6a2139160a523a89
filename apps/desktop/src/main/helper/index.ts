import type { LocalDeps, LocalServices } from '../local-services.ts';
import { helperNotRunning } from './error.ts';

/** This build has no local execution program yet. */
export function createHelper(
  _deps: LocalDeps,
): Pick<LocalServices, 'helper' | 'checkHelperRequest' | 'helperConfirm'> {
  return {
    helper: {
      start() {},
      status: () => ({ state: 'unavailable' }),
      async request() {
        throw helperNotRunning();
      },
      // Looks for the program again, and finds none.
      async restart() {},
      reconnectExec() {},
      authChanged() {},
      async stop() {},
    },
    // No method does anything: the program's absence is the answer to all of them.
    checkHelperRequest: () => ({ ok: true }),
    helperConfirm: { check: async (_method, params) => params, async failed() {}, observe() {} },
  };
}
