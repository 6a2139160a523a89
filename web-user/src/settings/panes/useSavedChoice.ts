import { useState } from 'react';

export interface SavedChoice<Value> {
  value: Value;
  choose: (value: Value) => Promise<void>;
  isSaving: boolean;
  /** Why the latest choice was taken back. */
  error: unknown;
}

/**
 * A setting that its owner keeps elsewhere. What the user chooses shows at once; when `save` has ended,
 * `stored` counts again, which it brings up to date.
 */
export function useSavedChoice<Value>(
  stored: Value,
  save: (value: Value) => Promise<unknown>,
): SavedChoice<Value> {
  const [chosen, setChosen] = useState<{ value: Value }>();
  const [error, setError] = useState<unknown>();
  const isSaving = chosen !== undefined;
  const shown = isSaving ? chosen.value : stored;

  async function choose(value: Value): Promise<void> {
    if (isSaving || value === shown) return;
    setChosen({ value });
    setError(undefined);
    try {
      await save(value);
    } catch (failure) {
      setError(failure);
    } finally {
      setChosen(undefined);
    }
  }

  return { value: shown, choose, isSaving, error };
}
