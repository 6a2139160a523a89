/*
 * Turns the sidebar's model into lists of session ids by group, the order of those groups and a
 * set of ids with news. Every piece is compared by content with the state passed in as `before`
 * and handed back as the old object if equal. Nothing is remembered between calls, so reuse works
 * only if the caller passes in the last result.
 */
import type { Session } from '@qd/contracts/session.ts';
import { sameElements } from '@qd/core/deepEqual.ts';
import type { SidebarState } from '@qd/core/stores/sidebar.ts';
import { projectGroupKey } from '../model/sidebarGroups.ts';
import type { SidebarModel } from '../model/sidebarModel.ts';
import { IS_NEWS, sessionStatusKind } from '../model/statusMarks.ts';

export interface DeriveOptions {
  /** All chats in one list. */
  isFlat: boolean;
  isUnread: (session: Session) => boolean;
}

/**
 * What the sidebar's views read. It is made anew with every change of any session, so all that hasn't
 * changed stays the very same object: only the rows and heads that it concerns draw again.
 */
export function deriveSidebar(
  before: SidebarState,
  model: SidebarModel,
  { isFlat, isUnread }: DeriveOptions,
): SidebarState {
  const groups: Record<string, readonly string[]> = {};
  let hasSameLists = true;
  function add(key: string, sessions: readonly Session[]): void {
    const held = before.groups[key];
    groups[key] = held && hasIds(held, sessions) ? held : idsOf(sessions);
    // A group that wasn't there before has no `held`, so it counts as a change, too.
    hasSameLists &&= groups[key] === held;
  }

  add('pinned', model.pinned);
  if (isFlat) {
    add('flat', model.all);
  } else {
    for (const { part, projects } of model.parts) {
      for (const { project, sessions } of projects) {
        add(projectGroupKey(part, project.project_id), sessions);
      }
    }
    add('recent', model.recent);
  }

  const groupOrder = Object.keys(groups);
  // A vanished group leaves the remaining lists equal, so only the number of keys gives it away.
  const hasSameGroups = hasSameLists && groupOrder.length === before.groupOrder.length;
  return {
    groups: hasSameGroups ? before.groups : groups,
    groupOrder: sameElements(before.groupOrder, groupOrder) ? before.groupOrder : groupOrder,
    pinned: groups.pinned!,
    unreadBySession: unreadOf(model, isUnread, before.unreadBySession),
  };
}

function unreadOf(
  { pinned, all }: SidebarModel,
  isUnread: (session: Session) => boolean,
  before: SidebarState['unreadBySession'],
): SidebarState['unreadBySession'] {
  const unread: Record<string, 1> = {};
  let count = 0;
  let isSame = true;
  for (const sessions of [pinned, all]) {
    for (const session of sessions) {
      // Being unread isn't enough: a chat that is still running is behind its mark, yet is no
      // news.
      if (!isUnread(session) || !IS_NEWS[sessionStatusKind(session, true)]) continue;
      const { session_id: id } = session;
      unread[id] = 1;
      count += 1;
      isSame &&= Object.hasOwn(before, id);
    }
  }
  // Both checks are needed. With a and b before and only a now, `isSame` stays true, but 1 differs
  // from 2.
  return isSame && count === Object.keys(before).length ? before : unread;
}

function hasIds(ids: readonly string[], sessions: readonly Session[]): boolean {
  return (
    ids.length === sessions.length &&
    ids.every((id, position) => id === sessions[position]!.session_id)
  );
}

function idsOf(sessions: readonly Session[]): string[] {
  return sessions.map(({ session_id }) => session_id);
}
