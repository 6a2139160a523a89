import type { Environment } from '@qd/contracts/workspace.ts';
import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react';
import { useOptionalAppServices } from '#app/AppServicesProvider.tsx';
import { onReconnect } from '#app/services/onReconnect.ts';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { useOptionalWorkspace } from '#app/workspace/index.ts';
import { capabilityCache, EMPTY_CAPABILITY_SNAPSHOT } from './capabilityCache.ts';
import {
  capabilitiesOf,
  harnessCapabilities,
  type AgentCapabilities,
} from './harnessCapabilities.ts';

export interface LoadedCapabilities extends AgentCapabilities {
  loaded: boolean;
  /** The cloud server has told what the agent can do. */
  reported: boolean;
  loading: boolean;
}

export interface AgentCapabilitiesOptions {
  /** A session that begins or ends may change what its agent can do. */
  sessionState?: string;
}

/** What an agent can do in a workspace. Nothing until that is known. */
export function useAgentCapabilities(
  workspaceId: string | undefined,
  harness: string | undefined,
  { sessionState }: AgentCapabilitiesOptions = {},
): LoadedCapabilities {
  const { call } = useServices();
  const cache = workspaceId ? capabilityCache(call, workspaceId) : undefined;
  const snapshot = useSyncExternalStore(
    cache?.subscribe ?? neverChanges,
    cache?.getSnapshot ?? emptySnapshot,
  );
  const realtime = useOptionalAppServices()?.realtime;
  useEffect(() => {
    cache?.ensureFresh();
    return cache && realtime && onReconnect(realtime, cache.ensureFresh);
  }, [cache, realtime]);

  const envKey = environmentKey(useOptionalWorkspace()?.env);
  const seen = useRef({ cache, envKey, sessionState });
  useEffect(() => {
    const last = seen.current;
    seen.current = { cache, envKey, sessionState: sessionState ?? last.sessionState };
    if (last.cache !== cache) return;
    if (last.envKey !== envKey) cache?.requestCapabilities(true);
    else if (last.sessionState && last.sessionState !== seen.current.sessionState) {
      cache?.requestCapabilities(false);
    }
  }, [cache, envKey, sessionState]);

  return useMemo(() => {
    const { items, loading } = snapshot;
    return {
      ...harnessCapabilities(items, harness),
      loaded: items !== undefined,
      reported: capabilitiesOf(items, harness)?.reported === true,
      loading,
    };
  }, [snapshot, harness]);
}

/** Changes with everything that may change what the agents can do. */
function environmentKey(env: Environment | null | undefined): string {
  if (!env) return '';
  const { state, pending_operation, harness_capabilities = null } = env;
  return [state, pending_operation?.kind, JSON.stringify(harness_capabilities)].join('|');
}

const neverChanges = () => () => undefined;
const emptySnapshot = () => EMPTY_CAPABILITY_SNAPSHOT;
