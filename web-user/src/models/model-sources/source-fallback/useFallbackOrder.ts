import type { FallbackStep, ModelConfig } from '@qd/contracts/models.ts';
import type { Services } from '#app/services/services.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { cachedManifests, fallbackOrderOf } from '../modelInfo.ts';

/** The sources that an agent goes through, the first one first. */
export interface HarnessOrder {
  harness: string;
  steps: readonly FallbackStep[];
}

/** The order of every agent that has one, read again whenever the user's sources change. */
export function useFallbackOrder(isOn: boolean, config: ModelConfig): readonly HarnessOrder[] {
  const { call } = useSettingsEnv();
  const load = async () => (isOn ? loadOrders(call) : []);
  return useAsyncData(load, [isOn], [sourcesKey(config)]).data ?? [];
}

/** Tells one set of sources from another. */
function sourcesKey({ subscriptions = [], byoks = [] }: ModelConfig): string {
  return JSON.stringify([
    subscriptions.map(({ account_id, name, state }) => [account_id, name, state]),
    byoks.map(({ byok_id, label }) => [byok_id, label]),
  ]);
}

async function loadOrders(call: Services['call']): Promise<HarnessOrder[]> {
  const manifests = await cachedManifests(call);
  const orders = manifests
    .filter(({ status }) => status === 'published')
    .map(async ({ harness }) => {
      const choices = await call('catalog.ListModelChoices', { harness });
      return { harness, steps: fallbackOrderOf(choices) ?? [] };
    });
  const answered = await Promise.allSettled(orders);
  return answered
    .filter((order) => order.status === 'fulfilled')
    .map(({ value }) => value)
    .filter(({ steps }) => steps.length > 0);
}
