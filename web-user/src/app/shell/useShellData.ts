import { useEffect, useReducer } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '../AppServicesProvider.tsx';
import { advanceSeenMarks, type SidebarSyncPort } from './advanceSeenMarks.ts';
import { useProjects } from './useProjects.ts';
import { useSettingsMode } from './useSettingsMode.ts';
import { useShellToast } from './useShellToast.ts';

/**
 * Everything that the signed-in shell keeps for its pages, loaded and kept fresh. The news of sessions
 * draws nothing here, but only what shows them. The sidebar's `sync` knows projects and chats.
 */
export function useShellData(sync: SidebarSyncPort) {
  const { api, stores } = useAppServices();
  const { call } = api;
  const { pathname } = useLocation();

  const projects = useProjects(sync);
  // Whoever goes on to another page sees it with what is true now.
  useEffect(() => void sync.delta(), [sync, pathname]);
  useEffect(() => advanceSeenMarks({ call, stores, sync }), [call, stores, sync]);

  const [actionTick, bumpActionTick] = useReducer((tick: number) => tick + 1, 0);

  return {
    projects,
    sessions: sync.chats,
    reloadSessions: sync.delta,
    actionTick,
    bumpActionTick,
    ...useShellToast(),
    ...useSettingsMode(),
  };
}
