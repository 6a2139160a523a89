import type { Session } from '@qd/contracts/session.ts';
import { sessionStatusChip, statusChipTexts } from '@qd/core/domain/subagents/spawn.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { hasBackgroundSubagents, sessionGroup } from '../../sessions/sessionStatus.ts';
import { sidebarTexts } from '../sidebarTexts.ts';

/**
 * The mark of a row: something runs, is held while the user works there, waits, or has ended unseen,
 * well (`new`) or with a failure (`bad`).
 */
export type StatusKind = '' | 'held' | 'run' | 'wait' | 'bad' | 'new';

type Marked = Pick<Session, 'state' | 'background_subagents' | 'last_turn_outcome'>;

export function sessionStatusKind(session: Marked, isUnread: boolean, isHeld = false): StatusKind {
  const group = sessionGroup(session);
  if (group === 'archived' || group === 'gone') return '';
  if (isHeld) return 'held';
  if (group === 'run' || group === 'wait') return group;
  if (!isUnread) return '';
  return sessionStatusChip(session)?.tone === 'bad' ? 'bad' : 'new';
}

const RANKS = { wait: 4, bad: 3, run: 2, held: 2, new: 1, '': 0 } satisfies Record<
  StatusKind,
  number
>;

/** What still runs or waits has a mark of its own, which says more than that there is news. */
export const IS_NEWS = {
  new: true,
  bad: true,
  wait: false,
  run: false,
  held: false,
  '': false,
} satisfies Record<StatusKind, boolean>;

/** The one mark that stands for many, as on a folded group. */
export function rollupStatus(kinds: readonly StatusKind[]): StatusKind {
  let winner: StatusKind = '';
  for (const kind of kinds) if (RANKS[kind] > RANKS[winner]) winner = kind;
  return winner === 'held' ? 'run' : winner;
}

export function statusMarkLabel(kind: Exclude<StatusKind, ''>): TextPair {
  switch (kind) {
    case 'held':
      return sidebarTexts.held;
    case 'run':
      return sidebarTexts.running;
    case 'wait':
      return sidebarTexts.needs;
    case 'bad':
      return statusChipTexts.bad;
    case 'new':
      return sidebarTexts.unread;
    default:
      return kind satisfies never;
  }
}

const searchTexts: Partial<Record<Session['state'], TextPair>> = {
  queued: sidebarTexts.running,
  starting: sidebarTexts.running,
  running: sidebarTexts.running,
  remote: sidebarTexts.running,
  waiting: sidebarTexts.searchApprove,
  paused: sidebarTexts.needs,
};

/** A chat's state among search results and on its card. */
export function searchStatusText(session: Marked): TextPair {
  if (hasBackgroundSubagents(session)) return sidebarTexts.running;
  return (
    lookUp(searchTexts, session.state) ?? sessionStatusChip(session)?.msg ?? sidebarTexts.searchDone
  );
}
