import { createContext, use, useEffect, useMemo, type ReactNode } from 'react';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { useLatest } from '#kit/ui/index.ts';
import { useAppServices } from '../../AppServicesProvider.tsx';
import { bindSidebarBus } from './bindSidebarBus.ts';
import { browserPage } from './pageActivity.ts';
import { createSidebarSync, type SidebarSync } from './sidebarSync.ts';

const SidebarSyncContext = createContext<SidebarSync | null>(null);

export interface SidebarSyncProviderProps {
  workspaceId: string;
  /** What older versions knew of read sessions. */
  legacySeen: () => unknown;
  children: ReactNode;
}

/** Keeps the workspace's projects and chats for all that stands inside. */
export function SidebarSyncProvider(props: SidebarSyncProviderProps) {
  const { workspaceId, legacySeen, children } = props;
  const { api, stores, platform, realtime, sessionCache, bus } = useAppServices();
  const latestLegacySeen = useLatest(legacySeen);
  const sync = useMemo(
    () =>
      createSidebarSync({
        api,
        stores,
        platform,
        realtime,
        sessionCache,
        workspaceId,
        legacySeen: () => latestLegacySeen.current(),
        scheduler: sharedScheduler(),
        page: browserPage,
      }),
    [api, stores, platform, realtime, sessionCache, workspaceId, latestLegacySeen],
  );
  useEffect(() => {
    const stop = sync.start();
    const unbind = bindSidebarBus({ bus, sync });
    return () => {
      unbind();
      stop();
    };
  }, [bus, sync]);

  return <SidebarSyncContext value={sync}>{children}</SidebarSyncContext>;
}

export function useSidebarSync(): SidebarSync {
  const sync = use(SidebarSyncContext);
  if (!sync) throw new Error('useSidebarSync 必须在 <SidebarHost> 里使用');
  return sync;
}
