import type { HarnessManifest, ModelConfig } from '@qd/contracts/models.ts';
import {
  selectAccountRevision,
  selectCatalogModels,
  selectManifests,
  selectModelChoices,
  selectModelConfig,
  type CatalogModelList,
  type HarnessChoices,
} from '@qd/core/stores/account.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useStore } from '../useStore.ts';

// Each loads what it shows, and asks again whenever the data may have gone out of date.

/** The user's model sources. `failed` says that nobody should wait for them. */
export function useModelConfigState(): { config: ModelConfig | undefined; failed: boolean } {
  const { account } = useAppServices();
  const revision = useStore(account.store, selectAccountRevision);
  const config = useStore(account.store, selectModelConfig);
  const [failedRevision, setFailedRevision] = useState<number>();

  useEffect(() => {
    let isGone = false;
    account.ensureModelConfig().catch(() => {
      if (!isGone) setFailedRevision(revision);
    });
    return () => {
      isGone = true;
    };
  }, [account, revision]);

  return { config, failed: failedRevision === revision };
}

export function useModelConfig(): ModelConfig | undefined {
  return useModelConfigState().config;
}

/** The agents that are offered; null when they can't be read. */
export function useManifests(): readonly HarnessManifest[] | null | undefined {
  const { account } = useAppServices();
  const revision = useStore(account.store, selectAccountRevision);
  useEffect(() => void account.ensureManifests(), [account, revision]);
  return useStore(account.store, selectManifests);
}

/** What an agent may run with. Without an agent nothing is loaded. */
export function useHarnessChoices(harness: string | undefined): HarnessChoices | undefined {
  const { account } = useAppServices();
  const revision = useStore(account.store, selectAccountRevision);
  useEffect(() => {
    if (harness) void account.ensureChoices(harness);
  }, [account, harness, revision]);
  return useStore(account.store, selectModelChoices(harness ?? ''));
}

/** The plain list of a source's models. Without a source nothing is loaded. */
export function useCatalogModels(
  harness: string,
  credentialSource: string | undefined,
): CatalogModelList | undefined {
  const { account } = useAppServices();
  const revision = useStore(account.store, selectAccountRevision);
  useEffect(() => {
    if (credentialSource) void account.ensureCatalogModels(harness, credentialSource);
  }, [account, harness, credentialSource, revision]);
  return useStore(account.store, selectCatalogModels(harness, credentialSource ?? ''));
}

const REFRESH_AGE_MS = 10 * 60_000;

/** Brings the choices up to date while a list of them is open. */
export function useRefreshChoices(harness: string | undefined, isOpen: boolean): void {
  const { account } = useAppServices();
  useEffect(() => {
    if (harness && isOpen) void account.refreshChoices(harness, REFRESH_AGE_MS);
  }, [account, harness, isOpen]);
}
