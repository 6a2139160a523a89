import { joinUndos } from '@qd/core/undos.ts';
import type { AppServices } from '#app/appServices.ts';
import type { Feature } from '#app/feature.ts';
import { FEATURES } from './index.ts';

/**
 * Registers the features in order. Returns the undo of them all. When one fails, the earlier ones are
 * undone and the failure is passed on.
 */
export function registerFeatures(
  app: AppServices,
  features: readonly Feature[] = FEATURES,
): () => void {
  const undos: (() => void)[] = [];
  const undoAll = joinUndos(undos);

  try {
    for (const { register } of features) {
      const undo = register?.(app);
      if (undo) undos.push(undo);
    }
  } catch (error) {
    undoAll();
    throw error;
  }
  return undoAll;
}
