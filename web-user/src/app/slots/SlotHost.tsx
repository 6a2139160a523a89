import type { Session } from '@qd/contracts/session.ts';
import { Fragment, memo, useMemo } from 'react';
import { useSlots } from './useSlots.ts';

export interface SlotHostProps {
  name: string;
  /** What the place hands to whatever stands in it. */
  props: object;
}

/** A named place of a screen, with what features have put there. */
export function SlotHost({ name, props }: SlotHostProps) {
  return useSlots(name).map((entry) => <Fragment key={entry.id}>{entry.render(props)}</Fragment>);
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
