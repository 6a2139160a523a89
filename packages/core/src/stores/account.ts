import type {
  Balance,
  DefaultChoice,
  HarnessManifest,
  Model,
  ModelChoiceGroup,
  ModelConfig,
  UnavailableSubscription,
} from '@qd/contracts/models.ts';
import { lookUp } from '../lookUp.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

/** Who is signed in, and what models this account can use. A field without a value isn't loaded. */
export interface AccountState {
  readonly status: 'unknown' | 'signedIn' | 'signedOut';
  readonly userId?: string;
  readonly modelConfig?: ModelConfig;
  /** Null: the account has none. */
  readonly balance?: Balance | null;
  /** Null: loading them failed. */
  readonly manifests?: readonly HarnessManifest[] | null;
  readonly choicesByHarness: Readonly<Record<string, HarnessChoices>>;
  /** By `catalogKey`. */
  readonly catalogModels: Readonly<Record<string, CatalogModelList>>;
  /** What models are called, by id. Stays while the lists that told it are asked again. */
  readonly modelNames: Readonly<Record<string, string>>;
  /** Rises when loaded data goes out of date; loaders then ask again. */
  readonly revision: number;
}

/** What an agent may run with. */
export interface HarnessChoices {
  /** Null: nothing to choose, or loading failed. */
  readonly groups: readonly ModelChoiceGroup[] | null;
  /** Loading failed, so nobody knows what is offered. */
  readonly isUnknown?: true;
  readonly defaultChoice?: DefaultChoice;
  readonly unavailableSubscriptions?: readonly UnavailableSubscription[];
  /** Epoch milliseconds. */
  readonly fetchedAt: number;
}

export interface CatalogModelList {
  /** Null: loading failed. */
  readonly models: readonly Model[] | null;
  /** Epoch milliseconds. */
  readonly fetchedAt: number;
}

export interface AccountStore extends Store<AccountState> {
  setAccount: (account: Pick<AccountState, 'status' | 'userId'>) => void;
  setModelConfig: (config: ModelConfig) => void;
  setBalance: (balance: Balance | null) => void;
  setManifests: (manifests: readonly HarnessManifest[] | null) => void;
  setModelChoices: (harness: string, choices: HarnessChoices) => void;
  setCatalogModels: (key: string, models: CatalogModelList) => void;
  /** Forgets the model choices of one agent, or without one of all, and the catalog lists too. */
  invalidate: (options?: { harness?: string }) => void;
  /** Takes over a configuration that the user just changed. What it allows is asked again. */
  applyModelConfig: (config: ModelConfig) => void;
  /** Forgets everything but who is signed in. */
  resetAccountData: () => void;
}

export function createAccountStore(): AccountStore {
  const store = createStore<AccountState>({
    status: 'unknown',
    choicesByHarness: {},
    catalogModels: {},
    modelNames: {},
    revision: 0,
  });
  const { setState } = store;

  return {
    ...store,
    setAccount: ({ status, userId }) => setState({ status, userId }),
    setModelConfig: (modelConfig) => setState({ modelConfig }),
    setBalance: (balance) => setState({ balance }),
    setManifests: (manifests) => setState({ manifests }),
    setModelChoices: (harness, choices) =>
      setState(({ choicesByHarness, modelNames }) => ({
        choicesByHarness: withEntry(choicesByHarness, harness, choices),
        modelNames: withNames(
          modelNames,
          choices.groups?.flatMap(({ models = [] }) => models),
        ),
      })),
    setCatalogModels: (key, models) =>
      setState(({ catalogModels, modelNames }) => ({
        catalogModels: withEntry(catalogModels, key, models),
        modelNames: withNames(modelNames, models.models),
      })),
    invalidate: ({ harness } = {}) =>
      setState(({ choicesByHarness, catalogModels, revision }) => ({
        choicesByHarness: harness ? withoutEntry(choicesByHarness, harness) : {},
        catalogModels: harness ? catalogModels : {},
        revision: revision + 1,
      })),
    applyModelConfig: (modelConfig) =>
      setState(({ revision }) => ({ modelConfig, choicesByHarness: {}, revision: revision + 1 })),
    resetAccountData: () =>
      setState(({ revision }) => ({
        modelConfig: undefined,
        balance: undefined,
        manifests: undefined,
        choicesByHarness: {},
        catalogModels: {},
        modelNames: {},
        revision: revision + 1,
      })),
  };
}

/** Some lists hold nothing but the id of a model that others name. */
function withNames(
  names: AccountState['modelNames'],
  models: readonly Model[] | null = [],
): AccountState['modelNames'] {
  const news = (models ?? []).filter(({ name, display_name }) =>
    display_name ? lookUp(names, name) !== display_name : !Object.hasOwn(names, name),
  );
  if (news.length === 0) return names;
  const told = news.map(({ name, display_name }) => [name, display_name || name] as const);
  return { ...names, ...Object.fromEntries(told) };
}

export function catalogKey(harness: string, credentialSource: string): string {
  return `${harness}:${credentialSource}`;
}

export function selectModelConfig(state: AccountState): ModelConfig | undefined {
  return state.modelConfig;
}

export function selectModelChoices(harness: string) {
  return (state: AccountState) => lookUp(state.choicesByHarness, harness);
}

export function selectAccountRevision(state: AccountState): number {
  return state.revision;
}

export function selectManifests(
  state: AccountState,
): readonly HarnessManifest[] | null | undefined {
  return state.manifests;
}

export function selectCatalogModels(harness: string, credentialSource: string) {
  const key = catalogKey(harness, credentialSource);
  return (state: AccountState) => lookUp(state.catalogModels, key);
}
