import { HARNESS_IDS } from '@qd/contracts/common.ts';
import { MANIFESTS } from '../modelCatalog.ts';
import type { OperationHandlers } from '../operation.ts';

/** The same for every harness: one agent plays them all. What it can't do is left out. */
const CAPABILITIES = {
  supports_images: true,
  supports_file_attachments: true,
  supports_steer: true,
  supports_rewind: true,
  supports_native_fork: true,
  supports_subagent_stop: true,
};

export const harnessCapabilities = () =>
  Object.fromEntries(HARNESS_IDS.map((harness) => [harness, CAPABILITIES]));

export const catalogHandlers: OperationHandlers = {
  'catalog.ListManifests': () => ({ items: MANIFESTS }),

  'catalog.GetEffectiveCapabilities': () => ({
    items: HARNESS_IDS.map((harness) => ({
      harness,
      capabilities: CAPABILITIES,
      reported: true,
    })),
  }),
};
