import { useEffect, useState, type Dispatch, type SetStateAction } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';

interface Unsaved {
  /** Whose settings, and of which project. */
  key: string;
  values: Record<string, unknown>;
}

const unsaved = new WeakMap<AppServices, Unsaved>();

/**
 * State of a project's settings that is still there when the user comes back to them. Those of another
 * project take its place.
 */
export function useUnsaved<Value>(
  projectId: string,
  name: string,
  initial: Value,
): [Value, Dispatch<SetStateAction<Value>>] {
  const app = useAppServices();
  const key = `${app.stores.account.getState().userId} ${projectId}`;
  const [value, setValue] = useState(() => (valuesOf(app, key)[name] as Value) ?? initial);
  useEffect(() => {
    valuesOf(app, key)[name] = value;
  }, [app, key, name, value]);
  return [value, setValue];
}

function valuesOf(app: AppServices, key: string): Unsaved['values'] {
  const last = unsaved.get(app);
  if (last?.key === key) return last.values;
  const values = {};
  unsaved.set(app, { key, values });
  return values;
}
