import { createRegistry, slotEntries } from '@qd/core/registry/index.ts';
import type { AnySlotContribution, SlotContribution, SlotName } from '@qd/core/registry/entries.ts';
import { useMemo, type ReactNode } from 'react';
import { useOptionalAppServices } from '../AppServicesProvider.tsx';
import { useCaps } from '../platformHooks.ts';
import { useRegistryList } from '../useStore.ts';

const noSlots = createRegistry<AnySlotContribution<ReactNode>>('slots');

/** What features offer for a place on this platform, in display order. */
export function useSlots<Name extends SlotName>(
  name: Name,
): readonly SlotContribution<ReactNode, Name>[] {
  const slots = useOptionalAppServices()?.registries.slots ?? noSlots;
  const entries = useRegistryList(slots);
  const caps = useCaps();
  return useMemo(
    () => slotEntries(entries, name).filter(({ when }) => when?.(caps) ?? true),
    [entries, name, caps],
  );
}
