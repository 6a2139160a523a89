import type { ByokConfig } from '@qd/contracts/models.ts';

/**
 * Where models get their credentials from, as a screen names it. `current` is the model that the
 * source does background work with, if one was chosen.
 */
export type ModelSourceRef = { current?: string } & (
  | {
      kind: 'subscription';
      provider: string;
      /** Without it, any account of the provider. */
      accountId?: string;
    }
  | { kind: 'byok'; key: ByokConfig }
  | {
      kind: 'platform';
      /** Those that the user chose. */
      models: readonly string[];
    }
);
