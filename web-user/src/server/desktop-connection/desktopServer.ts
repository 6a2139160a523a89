import { createContext, use } from 'react';

/** The cloud server, as the views of its desktop need to know it. */
export interface DesktopServer {
  workspaceId: string;
  /** Of the workspace. */
  region: string;
  /** Of the cloud server, with the service's name for it. */
  envRegion?: string;
  envRegionDisplay?: string;
  envEgressIp?: string;
  envGeo?: string;
  hasEnv: boolean;
  /** Its state in words. */
  envLabel?: string;
  /** It runs. */
  ready: boolean;
  /**
   * Whether it can be used now. Otherwise the user is shown how to get there, and `run` is called once
   * it can.
   */
  requireVm: (run?: () => void) => boolean;
  openSession: (id: string) => void;
  /** Leads to the page of the cloud server. */
  manage: () => void;
}

const Context = createContext<DesktopServer | null>(null);

export const DesktopServerProvider = Context.Provider;

export function useDesktopServer(): DesktopServer {
  const server = use(Context);
  if (!server) throw new Error('useDesktopServer 必须在 <DesktopServerProvider> 里使用');
  return server;
}
