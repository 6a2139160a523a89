import type { Session } from '@qd/contracts/session.ts';
import type { SlotContribution } from '@qd/core/registry/entries.ts';
import { memo, useMemo, type ReactNode } from 'react';
import { useSlots } from './useSlots.ts';

export interface SlotHostProps {
  name: string;
  /** What the place hands to whatever stands in it. */
  props: object;
}

/** A named place of a screen, with what features have put there. */
export function SlotHost({ name, props }: SlotHostProps) {
  return useSlots(name).map((entry) => <SlotEntry key={entry.id} entry={entry} props={props} />);
}

export interface SlotEntryProps {
  entry: SlotContribution<ReactNode>;
  props: object;
}

/** What one feature has put there. Of its own, so that what the feature draws may use hooks. */
export function SlotEntry({ entry, props }: SlotEntryProps) {
  return entry.render(props);
}

/** A place that is about a session. Draws again when its record changes, not with the page around it. */
export const SessionSlot = memo(function SessionSlot({
  name,
  session,
}: {
  name: string;
  session: Session;
}) {
  return <SlotHost name={name} props={useMemo(() => ({ session }), [session])} />;
});
