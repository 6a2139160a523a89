import { useState } from 'react';

export interface SavedChoice<Value> {
  value: Value;
  choose: (value: Value) => Promise<void>;
  isSaving: boolean;
  /** Why the latest choice was taken back. */
  error: unknown;
}

/**
 * A setting that its owner keeps elsewhere. What the user chooses shows at once, and goes back when
 * it can't be saved. `save` resolves to what is stored then.
 */
export function useSavedChoice<Value>(
  stored: Value,
  save: (value: Value) => Promise<Value>,
): SavedChoice<Value> {
  const [chosen, setChosen] = useState<{ value: Value }>();
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<unknown>();
  const shown = chosen ? chosen.value : stored;

  async function choose(value: Value): Promise<void> {
    if (isSaving || value === shown) return;
    setChosen({ value });
    setError(undefined);
    setIsSaving(true);
    try {
      setChosen({ value: await save(value) });
    } catch (failure) {
      setChosen(chosen);
      setError(failure);
    } finally {
      setIsSaving(false);
    }
  }

  return { value: shown, choose, isSaving, error };
}
