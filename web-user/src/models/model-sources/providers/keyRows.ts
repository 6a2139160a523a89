import type { ByokConfig, ModelConfig } from '@qd/contracts/models.ts';
import type { Translate } from '#kit/text/useT.ts';
import { providerByBaseUrl, providerName } from './byokProviders.ts';

/** It belongs to the paid plan, and the service looks after it. */
export function isManagedByok({ managed_by }: ByokConfig): boolean {
  return managed_by === 'system';
}

export function managedKeyLabel({ label = '' }: ByokConfig): string {
  return label.trim() || 'Plus';
}

export function listByoks({ byoks, byok }: ModelConfig): ByokConfig[] {
  return byoks ?? (byok ? [byok] : []);
}

/** What the key may run, in the user's order. */
export function keyModels({ models = [], model }: ByokConfig): string[] {
  if (models.length > 0) return models;
  return model ? [model] : [];
}

/** What the user calls the key, else whose it is and how it ends. */
export function byokKeyLabel(key: ByokConfig, t: Translate): string {
  if (isManagedByok(key)) return managedKeyLabel(key);
  const { label = '', base_url = '', masked_key = '' } = key;
  if (label.trim()) return label.trim();

  const provider = providerByBaseUrl(base_url);
  const name = provider ? providerName(provider, t) : URL.parse(base_url)?.host || base_url;
  return `${name} ··${masked_key.slice(-4)}`;
}
