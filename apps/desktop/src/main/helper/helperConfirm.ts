import { lookUp } from '@qd/core/lookUp.ts';
import type { ConsentDialog } from '../window/confirm.ts';
import { mainCommon, tr } from '../i18n.ts';
import type { HelperConfirm } from '../localServices.ts';
import {
  ConfirmCancelled,
  type ConsentContext,
  type Consents,
  type ConsentSources,
} from './consent/consent.ts';
import { folderConsents } from './consent/folders.ts';
import { inventoryConsents } from './consent/inventory.ts';
import { policyConsents } from './consent/policy.ts';
import { runConsents } from './consent/runs.ts';
import { sensitivePathConsents } from './consent/sensitivePaths.ts';

export interface HelperConfirmOptions extends ConsentSources {
  /** Shows the question above all pages. True only when the user presses the action. */
  confirm: (dialog: ConsentDialog) => Promise<boolean>;
}

/**
 * Asks the user before a page's request runs something on this computer, widens what may run, or
 * takes something out of it. What the question names comes from the service, the program and the
 * system, never from the page alone.
 */
export function createHelperConfirm({ confirm, ...sources }: HelperConfirmOptions): HelperConfirm {
  let isAsking = false;

  async function ask(dialog: ConsentDialog): Promise<void> {
    if (isAsking) throw new Error(tr(mainCommon.confirmBusy));
    isAsking = true;
    try {
      if (!(await confirm(dialog))) throw new ConfirmCancelled();
    } finally {
      isAsking = false;
    }
  }

  const context: ConsentContext = { ...sources, ask };
  const runs = runConsents(context);
  const sensitivePaths = sensitivePathConsents(context);
  const consents: Consents = {
    ...runs.consents,
    ...folderConsents(context),
    ...policyConsents(context),
    ...inventoryConsents(context),
    ...sensitivePaths.consents,
  };

  return {
    async check(method, params) {
      const consent = lookUp(consents, method);
      return consent ? consent(params ?? {}) : params;
    },
    failed: runs.failed,
    observe: sensitivePaths.observe,
  };
}
