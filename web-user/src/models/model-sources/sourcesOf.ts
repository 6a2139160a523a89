import type { ByokConfig, ModelConfig } from '@qd/contracts/models.ts';
import { isManagedByok, listByoks } from './providers/index.ts';

/** What a configuration says of the user's sources. */
export interface Sources {
  /** The plan's own key, if the service has given the user one. */
  managedKey?: ByokConfig;
  ownKeys: readonly ByokConfig[];
  /** The account's balance pays for models. */
  hasBalance: boolean;
  canAddSubscription: boolean;
}

export function sourcesOf(config: ModelConfig): Sources {
  const { subscriptions_open, available_providers = [], tolvenar_source_enabled } = config;
  const keys = listByoks(config);
  return {
    managedKey: keys.find(isManagedByok),
    ownKeys: keys.filter((key) => !isManagedByok(key)),
    hasBalance: tolvenar_source_enabled !== false,
    canAddSubscription: subscriptions_open ?? available_providers.length > 0,
  };
}
