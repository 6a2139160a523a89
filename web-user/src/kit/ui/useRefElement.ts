import { useSyncExternalStore, type RefObject } from 'react';

// A ref changes without telling; React reads it again after every render of the component.
const subscribe = () => () => undefined;

/** The element that a ref holds, also when it comes later than the component or is replaced. */
export function useRefElement<Target extends Element>(
  ref: RefObject<Target | null>,
): Target | null {
  return useSyncExternalStore(subscribe, () => ref.current);
}
