// Named places in screens, which other features fill.

export { SessionSlot, SlotEntry, SlotHost } from './SlotHost.tsx';
export { useSlots } from './useSlots.ts';
