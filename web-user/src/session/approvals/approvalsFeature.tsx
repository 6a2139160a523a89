import { joinUndos } from '@qd/core/undos.ts';
import type { Feature } from '#app/feature.ts';
import { registerApprovalShortcuts } from './approvalKeys.ts';
import { registerApprovalIntervention } from './dock/registerApprovalIntervention.tsx';

/** What agents ask, and how the user answers. */
export const approvalsFeature: Feature = {
  name: 'approvals',
  register(app) {
    return joinUndos([
      registerApprovalShortcuts(app.registries),
      registerApprovalIntervention(app.registries),
    ]);
  },
};
