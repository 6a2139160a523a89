import type {
  Balance,
  HarnessManifest,
  Model,
  ModelChoices,
  ModelConfig,
} from '@qd/contracts/models.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import {
  catalogKey,
  selectCatalogModels,
  selectModelChoices,
  type AccountStore,
  type CatalogModelList,
  type HarnessChoices,
} from '@qd/core/stores/account.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { onUserGone } from '../appReset.ts';
import { createAskAgain } from '../services/askAgain.ts';
import type { Services } from '../services/services.ts';
import { createKeyedLoads } from './keyedLoads.ts';

/** How long model choices and catalog lists are served without asking again. */
const FRESH_MS = 5_000;

const CHOICES_PREFIX = 'choices:';

/**
 * The signed-in user's model data, for every screen. It is kept in the account store; callers share
 * requests, and nothing of one user ever reaches the next.
 */
export interface AccountData {
  readonly store: AccountStore;
  ensureModelConfig: (options?: LoadOptions) => Promise<ModelConfig>;
  /** Never fails: without an answer the known choices stay, and there are none before the first. */
  ensureChoices: (harness: string, options?: LoadOptions) => Promise<HarnessChoices>;
  /** Asks again when the known choices are older than that. */
  refreshChoices: (harness: string, maxAgeMs: number) => Promise<HarnessChoices | undefined>;
  /** The agents that are offered; null when they can't be read. */
  ensureManifests: () => Promise<readonly HarnessManifest[] | null>;
  ensureCatalogModels: (harness: string, credentialSource: string) => Promise<CatalogModelList>;
  /** Null for an account without one. */
  ensureBalance: (options?: LoadOptions) => Promise<Balance | null>;
  setAutoSourceFallback: (enabled: boolean) => Promise<ModelConfig>;
  /** Takes over the configuration that a change has answered. */
  applyModelConfig: (config: ModelConfig) => void;
  /** Something was changed elsewhere: all of it is asked again, or one agent's choices. */
  invalidate: (options?: { harness?: string }) => void;
  dispose: () => void;
}

export interface LoadOptions {
  /** Asks even if the answer is known. */
  force?: boolean;
}

export interface AccountDataOptions {
  call: Services['call'];
  /** Wall-clock time in milliseconds. */
  now: () => number;
  store: AccountStore;
  timers?: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
}

export function createAccountDataService({
  call: callService,
  now,
  store,
  timers = sharedScheduler(),
}: AccountDataOptions): AccountData {
  const { getState } = store;
  const loads = createKeyedLoads({ isSignedOut: () => getState().status === 'signedOut' });
  /** What couldn't be loaded is kept as such, and serves like an answer until all is asked for anew. */
  const missing = new Set<string>();
  const again = createAskAgain(timers, () => {
    missing.clear();
    invalidate();
  });

  const call: Services['call'] = async (operation, params) => {
    const key = JSON.stringify([operation, params]);
    try {
      const answer = await callService(operation, params);
      missing.delete(key);
      if (missing.size === 0) again.done();
      return answer;
    } catch (error) {
      missing.add(key);
      again.failed(error);
      throw error;
    }
  };

  function ifFresh<Entry extends { fetchedAt: number }>(
    entry: Entry | undefined,
    maxAgeMs = FRESH_MS,
  ): Entry | undefined {
    if (!entry) return undefined;
    const ageMs = now() - entry.fetchedAt;
    // Below zero, the clock was set back.
    return ageMs >= 0 && ageMs < maxAgeMs ? entry : undefined;
  }

  const ensureModelConfig: AccountData['ensureModelConfig'] = (options) =>
    loads.run<ModelConfig>(
      {
        key: 'modelConfig',
        kept: () => getState().modelConfig,
        request: () => call('account.GetModelConfig', {}),
        keep: store.setModelConfig,
        afterSignOut: failSignedOut,
      },
      options,
    );

  function loadChoices(harness: string, options?: LoadOptions): Promise<HarnessChoices> {
    const known = () => selectModelChoices(harness)(getState());

    async function request(): Promise<HarnessChoices> {
      try {
        const answer = await call('catalog.ListModelChoices', { harness });
        return { ...readChoices(answer), fetchedAt: now() };
      } catch {
        // Pickers then offer what they had, or the plain catalog.
        return { ...(known() ?? { groups: null, isUnknown: true }), fetchedAt: now() };
      }
    }

    return loads.run<HarnessChoices>(
      {
        key: CHOICES_PREFIX + harness,
        kept: () => ifFresh(known()),
        request,
        keep: (choices) => store.setModelChoices(harness, choices),
        afterSignOut: () => ({ groups: null, fetchedAt: now() }),
      },
      options,
    );
  }

  function applyModelConfig(config: ModelConfig): void {
    loads.confirm('modelConfig');
    loads.expire((key) => key.startsWith(CHOICES_PREFIX));
    store.applyModelConfig(config);
  }

  function invalidate({ harness }: { harness?: string } = {}): void {
    loads.expire((key) => !harness || key === CHOICES_PREFIX + harness);
    store.invalidate({ harness });
  }

  function forget(): void {
    loads.expire();
    store.resetAccountData();
  }

  const undo = joinUndos([
    onUserGone({ stores: { account: store } }, forget),
    // What was asked for nobody is no answer for whoever signs in.
    store.subscribe((state, previous) => {
      if (previous.status === 'signedOut' && state.status !== 'signedOut') forget();
    }),
  ]);

  return {
    store,
    ensureModelConfig,
    ensureChoices: loadChoices,
    async refreshChoices(harness, maxAgeMs) {
      const known = selectModelChoices(harness)(getState());
      if (!known || ifFresh(known, maxAgeMs)) return known;
      return loadChoices(harness, { force: true });
    },
    ensureManifests: () =>
      loads.run<readonly HarnessManifest[] | null>({
        key: 'manifests',
        kept: () => getState().manifests,
        request: async () => {
          const items = await itemsOf(call('catalog.ListManifests', {}));
          return items?.filter(({ status }) => status === 'published') ?? null;
        },
        keep: store.setManifests,
        afterSignOut: () => null,
      }),
    ensureCatalogModels(harness, credential_source) {
      const key = catalogKey(harness, credential_source);
      return loads.run<CatalogModelList>({
        key: `catalog:${key}`,
        kept: () => ifFresh(selectCatalogModels(harness, credential_source)(getState())),
        request: async () => {
          const items = await itemsOf(call('catalog.ListModels', { harness, credential_source }));
          return { models: items?.filter(isAvailable) ?? null, fetchedAt: now() };
        },
        keep: (models) => store.setCatalogModels(key, models),
        afterSignOut: () => ({ models: null, fetchedAt: now() }),
      });
    },
    ensureBalance: (options) =>
      loads.run<Balance | null>(
        {
          key: 'balance',
          kept: () => getState().balance,
          request: () =>
            call('account.GetBalance', {}).catch((error: unknown) => {
              if (isApiErrorCode(error, 'NOT_FOUND')) return null;
              throw error;
            }),
          keep: store.setBalance,
          afterSignOut: failSignedOut,
        },
        options,
      ),
    async setAutoSourceFallback(enabled) {
      const { userId } = getState();
      const config = await call('account.SetAutoSourceFallback', { enabled });
      // Another user may have signed in since, whose sources these aren't.
      if (getState().userId === userId) applyModelConfig(config);
      return config;
    },
    applyModelConfig,
    invalidate,
    dispose() {
      again.done();
      undo();
    },
  };
}

function readChoices(answer: ModelChoices): Omit<HarnessChoices, 'fetchedAt'> {
  const { default_choice, unavailable_subscriptions: unavailable = [] } = answer;
  const groups = (answer.groups ?? []).map((group) => ({
    ...group,
    models: (group.models ?? []).filter(isAvailable),
  }));
  const hasModels = groups.some(({ models }) => models.length > 0);
  return {
    groups: hasModels ? groups : null,
    ...(hasModels && default_choice && { defaultChoice: default_choice }),
    ...(unavailable.length > 0 && { unavailableSubscriptions: unavailable }),
  };
}

function isAvailable({ status }: Model): boolean {
  return status === 'available';
}

/** The items of a list that views can do without; nothing when it can't be read. */
async function itemsOf<Item>(
  answer: Promise<{ items?: readonly Item[] }>,
): Promise<readonly Item[] | undefined> {
  try {
    const { items = [] } = await answer;
    return items;
  } catch {
    return undefined;
  }
}

function failSignedOut(): never {
  throw new Error('已退出登录');
}
