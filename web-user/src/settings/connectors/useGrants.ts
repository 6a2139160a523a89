import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import { useMemo } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';
import { createGrantList } from './grants.ts';

/** The user's grants, as the pane shows them. */
export interface Grants extends Omit<AsyncData<ConnectorGrant[]>, 'setData'> {
  /** Asks for them without showing anything. */
  list: () => Promise<ConnectorGrant[]>;
  /** Shows a list with an account that has just been connected. */
  showConnected: (grants: ConnectorGrant[]) => void;
}

export function useGrants(): Grants {
  const { call, onConnectorsChanged } = useSettingsEnv();
  const list = useMemo(() => createGrantList(call), [call]);
  const { setData, ...loaded } = useAsyncData(list, [list]);
  return {
    ...loaded,
    list,
    showConnected(grants) {
      setData(grants);
      onConnectorsChanged();
    },
  };
}
