import type { Session } from '@qd/contracts/session.ts';
import type { SlotContribution, SlotName, SlotProps } from '@qd/core/registry/entries.ts';
import { memo, useMemo, type ReactNode } from 'react';
import { useSlots } from './useSlots.ts';

export interface SlotHostProps<Name extends SlotName> {
  name: Name;
  props: SlotProps[Name];
}

/** A named place of a screen, with what features have put there. */
export function SlotHost<Name extends SlotName>({ name, props }: SlotHostProps<Name>) {
  return useSlots(name).map((entry) => <SlotEntry key={entry.id} entry={entry} props={props} />);
}

export interface SlotEntryProps<Name extends SlotName> {
  entry: SlotContribution<ReactNode, Name>;
  props: SlotProps[Name];
}

/** What one feature has put there. Of its own, so that what the feature draws may use hooks. */
export function SlotEntry<Name extends SlotName>({ entry, props }: SlotEntryProps<Name>) {
  return entry.render(props);
}

/** A place that is about a session. Draws again when its record changes, not with the page around it. */
export const SessionSlot = memo(function SessionSlot({
  name,
  session,
}: {
  name: 'session.runLocation' | 'session.titleSync' | 'timeline.notice' | 'composer.intervention';
  session: Session;
}) {
  return <SlotHost name={name} props={useMemo(() => ({ session }), [session])} />;
});
