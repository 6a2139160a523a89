/*
 * Offers the models that a new subscription account can do background work with, and keeps what
 * the user picks. The catalogue is read once for all providers and filtered for the current one on
 * render. A pick is stored under its provider, so it is still there when the user comes back to
 * that provider.
 */
import type { Model } from '@qd/contracts/models.ts';
import { useState } from 'react';
import type { Services } from '#app/services/services.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { assistantOptions, defaultAssistantModel } from '../order/index.ts';

const NO_MODELS: readonly Model[] = [];

/** What a new account does background work with: the user's choice for its provider, else the usual. */
export function useNewAssistant(provider: string, isWanted: boolean) {
  const { call } = useSettingsEnv();
  const [picked, setPicked] = useState<ReadonlyMap<string, string>>(new Map());
  // Without a wish for an assistant nothing is requested, and the options are built from an empty
  // list.
  const { data, loading } = useAsyncData(
    async () => (isWanted ? subscriptionModels(call) : undefined),
    [],
  );
  const listed = data?.filter((model) => isIncluded(model, provider)) ?? NO_MODELS;
  const defaultModel = defaultAssistantModel(provider, listed);
  const options = assistantOptions({
    defaultModel,
    listed,
    source: 'user_subscription',
    chosen: listed.map(({ name }) => name),
    recordOf: (name) => listed.find((model) => model.name === name) ?? { name },
  });
  return {
    options,
    defaultModel,
    value: picked.get(provider) ?? defaultModel,
    isLoading: loading,
    // Copies the map, since React would take the same object for an unchanged state.
    pick: (model: string) => setPicked(new Map(picked).set(provider, model)),
  };
}

/** What subscriptions can run, before there is one. None when that can't be read. */
async function subscriptionModels(call: Services['call']): Promise<readonly Model[]> {
  try {
    const wanted = { credential_source: 'user_subscription' };
    const { items } = await call('catalog.ListModels', wanted);
    return items ?? NO_MODELS;
  } catch {
    return NO_MODELS;
  }
}

/**
 * A model without access entries belongs to no provider.
 */
function isIncluded({ subscription_access = [] }: Model, provider: string): boolean {
  return subscription_access.some((access) => access.provider === provider);
}
