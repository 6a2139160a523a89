/*
 * Loads the agents' manifests and turns them into a lookup of names by provider, which finds none
 * until they have arrived.
 */
import { useMemo } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { cachedManifests } from '../modelInfo.ts';
import { harnessNames, type HarnessOfProvider } from './subscriptionProviders.ts';

export function useHarnessOfProvider(): HarnessOfProvider {
  const { call } = useSettingsEnv();
  const { data } = useAsyncData(() => cachedManifests(call), []);
  return useMemo(() => harnessNames(data ?? []), [data]);
}
