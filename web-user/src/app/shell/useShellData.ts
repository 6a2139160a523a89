import { useEffect, useMemo, useReducer, useState } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useServices } from '../services/ServicesProvider.tsx';
import { useWorkspace } from '../workspace/index.ts';
import { advanceSeenMarks, type SidebarSyncPort } from './advanceSeenMarks.ts';
import { createShellSessions } from './createShellSessions.ts';
import { keepSessionsFresh } from './keepSessionsFresh.ts';
import type { PendingNewTask } from './shellContext.tsx';
import { useProjects } from './useProjects.ts';
import { useSettingsMode } from './useSettingsMode.ts';
import { useListedSession } from './useShellSessions.ts';
import { useShellToast } from './useShellToast.ts';

export interface ShellDataOptions {
  /** The sidebar's own knowledge of what is read and followed. */
  sidebarSync?: SidebarSyncPort;
}

/**
 * Everything that the signed-in shell keeps for its pages, loaded and kept fresh. The news of sessions
 * draws nothing here, but only what shows them.
 */
export function useShellData({ sidebarSync }: ShellDataOptions = {}) {
  const { userEvents } = useServices();
  const { api, realtime, stores } = useAppServices();
  const { call } = api;
  const { workspace_id: workspaceId } = useWorkspace().workspace;
  const { pathname } = useLocation();

  const projects = useProjects(call, workspaceId);
  const { data: projectList } = projects;
  const sessions = useMemo(() => createShellSessions(call, workspaceId), [call, workspaceId]);
  useEffect(() => {
    if (!projectList) return;
    sidebarSync?.setProjects(projectList);
    sessions.setProjects(projectList.map(({ project_id }) => project_id));
  }, [sessions, sidebarSync, projectList]);
  // Whoever goes on to another page sees it with what is true now.
  useEffect(() => void sessions.reload(), [sessions, pathname]);
  useEffect(
    () =>
      keepSessionsFresh({
        sessions,
        userEvents,
        realtime,
        followedProjects: () => sidebarSync?.subscribedProjects() ?? NONE,
      }),
    [sessions, userEvents, realtime, sidebarSync],
  );
  useEffect(
    () => sidebarSync && advanceSeenMarks({ call, stores, sync: sidebarSync }),
    [call, stores, sidebarSync],
  );

  const [pendingNew, setPendingNew] = useState<PendingNewTask | null>(null);
  const hasArrived = useListedSession(sessions, pendingNew?.sessionId) !== undefined;
  if (pendingNew && hasArrived) setPendingNew(null);

  const [actionTick, bumpActionTick] = useReducer((tick: number) => tick + 1, 0);

  return {
    projects,
    sessions,
    reloadSessions: sessions.reload,
    actionTick,
    bumpActionTick,
    ...useShellToast(),
    ...useSettingsMode(),
    pendingNew,
    setPendingNew,
  };
}

const NONE: ReadonlySet<string> = new Set();
