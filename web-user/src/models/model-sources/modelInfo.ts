import type { FallbackStep, HarnessManifest, Model, ModelConfig } from '@qd/contracts/models.ts';
import type { Services } from '#app/services/services.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { subscriptionProvidersOf } from '#models/model-choice/index.ts';

// What the rows of all model sources ask of the service, asked once for all of them. The answers go
// with the services whose `call` they came by, so none reaches another user.

type Call = Services['call'];
type ModelInfo = ReadonlyMap<string, Model>;

const INFO_AGE_MS = 30_000;

const models = shared(INFO_AGE_MS, async (call): Promise<ModelInfo> => {
  const { items = [] } = await call('catalog.ListModels', {});
  return new Map(items.map((model) => [model.name, model]));
});

const manifests = shared(INFO_AGE_MS, async (call): Promise<readonly HarnessManifest[]> => {
  const { items = [] } = await call('catalog.ListManifests', {});
  return items;
});

/** The catalog by model id. Empty when it can't be read: ids then stand for themselves. */
export async function cachedModelInfo(call: Call): Promise<ModelInfo> {
  try {
    const info = await models.get(call);
    if (info.size === 0) models.forget(call);
    return info;
  } catch {
    return new Map();
  }
}

/** The record of a model of which the id may be all that is known. */
export function modelRecord(info: ModelInfo, name: string): Model {
  return info.get(name) ?? { name };
}

/** Every agent, offered or not. None when they can't be read. */
export function cachedManifests(call: Call): Promise<readonly HarnessManifest[]> {
  return manifests.get(call).catch(() => []);
}

/** The agent that runs on a provider's subscriptions. */
export async function harnessOfSubscriptionProvider(call: Call, provider: string): Promise<string> {
  const known = await cachedManifests(call);
  const manifest = known.find((one) => subscriptionProvidersOf(one).includes(provider));
  return manifest?.harness ?? 'claude_code';
}

/** The service switches sources by itself, whether or not that is turned on. */
export function hasAutoSourceFallback(config: ModelConfig): boolean {
  return 'auto_source_fallback' in config;
}

/** The readable steps of an answer's order; nothing where the service tells none. */
export function fallbackOrderOf(answer: { fallback_order?: unknown }): FallbackStep[] | undefined {
  const { fallback_order: steps } = answer;
  return Array.isArray(steps) ? steps.filter(isFallbackStep) : undefined;
}

function isFallbackStep(step: unknown): step is FallbackStep {
  if (typeof step !== 'object' || step === null) return false;
  const { credential_source, group } = step as Partial<FallbackStep>;
  return typeof credential_source === 'string' && typeof group === 'string';
}

/** One request for all who ask within a while. A failure is not kept. */
function shared<Answer>(maxAgeMs: number, request: (call: Call) => Promise<Answer>) {
  const kept = new WeakMap<Call, { startedAt: number; answer: Promise<Answer> }>();

  function get(call: Call): Promise<Answer> {
    const now = sharedScheduler().now();
    const known = kept.get(call);
    if (known && now - known.startedAt < maxAgeMs) return known.answer;

    const entry = { startedAt: now, answer: request(call) };
    kept.set(call, entry);
    entry.answer.catch(() => {
      if (kept.get(call) === entry) kept.delete(call);
    });
    return entry.answer;
  }

  return { get, forget: (call: Call) => void kept.delete(call) };
}
