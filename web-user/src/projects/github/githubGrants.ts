import type { ConnectorGrant, ListConnectorsResponse } from '@qd/contracts/connector.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';

/** Whether the service may see the user's repositories. */
export type GithubGrantState =
  | { state: 'loading' | 'none' }
  | { state: 'error'; error: unknown }
  /** With `reauth` the access has to be given anew. */
  | { state: 'ready' | 'reauth'; grant: ConnectorGrant };

export type GithubGrants = GithubGrantState & { reload: () => Promise<void> };

export function useGithubGrants(): GithubGrants {
  const { call } = useAppServices().api;
  const { data, error, reload } = useAsyncData(() => call('connector.ListGrants', {}), [call]);
  return useMemo(() => ({ ...stateOf(data, error), reload }), [data, error, reload]);
}

function stateOf(
  data: Partial<ListConnectorsResponse> | undefined,
  error: unknown,
): GithubGrantState {
  if (error !== undefined) return { state: 'error', error };
  return data ? githubGrantState(data.grants ?? []) : { state: 'loading' };
}

/** A grant that works counts more than one that has to be renewed, whatever their order. */
export function githubGrantState(grants: readonly ConnectorGrant[]): GithubGrantState {
  const find = (wanted: ConnectorGrant['status']) =>
    grants.find(
      ({ provider, type, status }) => (provider ?? type) === 'github' && status === wanted,
    );
  const active = find('active');
  if (active) return { state: 'ready', grant: active };
  const old = find('needs_reauth');
  return old ? { state: 'reauth', grant: old } : { state: 'none' };
}
