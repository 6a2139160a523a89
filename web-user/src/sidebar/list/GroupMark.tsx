import { StatusMark } from '../marks/StatusMark.tsx';
import { useGroupRollup } from './useGroupRollup.ts';

/** The mark of chats that are out of view. */
export function GroupMark({ ids }: { ids: readonly string[] }) {
  return <StatusMark kind={useGroupRollup(ids)} />;
}
