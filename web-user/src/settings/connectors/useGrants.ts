import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import { useMemo } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';
import { createGrantList } from './grants.ts';

/** The user's grants, as the pane shows them. */
export interface Grants extends AsyncData<ConnectorGrant[]> {
  /** Asks for them without showing anything. */
  list: () => Promise<ConnectorGrant[]>;
}

export function useGrants(): Grants {
  const { call } = useSettingsEnv();
  const list = useMemo(() => createGrantList(call), [call]);
  const loaded = useAsyncData(list, [list]);
  return useMemo(() => ({ ...loaded, list }), [loaded, list]);
}
