import type { Session } from '@qd/contracts/session.ts';
import { useSyncExternalStore } from 'react';
import { ConnectionNotice } from '../../device-links/connection/ConnectionNotice.tsx';
import { runnerName } from '../runner/runnerName.ts';
import { describeRunNotice } from './describeRunNotice.ts';
import type { RunNotices } from './runNotices.ts';

export interface RunNoticeCardProps {
  session: Session;
  notices: RunNotices;
  /** Opens the settings of agents on this computer. */
  onOpenRunner?: () => void;
}

/** Stands at the end of a chat on this computer whose agent didn't get the last message. */
export function RunNoticeCard({ session, notices, onOpenRunner }: RunNoticeCardProps) {
  const notice = useSyncExternalStore(notices.subscribe, () => notices.get(session.session_id));
  // One that has moved to the cloud goes on there.
  if (!notice || session.control_side !== 'local') return null;
  const { title, meta, action } = describeRunNotice(notice, {
    hasRunnerPage: onOpenRunner !== undefined,
  });
  return (
    <ConnectionNotice
      text={title}
      meta={meta}
      action={
        action === 'runner' && onOpenRunner
          ? { label: runnerName, onClick: onOpenRunner }
          : undefined
      }
    />
  );
}
