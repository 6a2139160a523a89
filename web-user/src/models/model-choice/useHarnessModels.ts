import type { HarnessManifest, Model, ModelConfig } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { AccountState } from '@qd/core/stores/account.ts';
import { useCallback, useEffect, useMemo } from 'react';
import {
  useCatalogModels,
  useHarnessChoices,
  useManifests,
  useModelConfig,
  useModelConfigState,
} from '#app/accounts/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import type { ModelChoiceSections } from './choice.ts';
import { enrichModels, groupsNeedEnrichment } from './enrichModels.ts';
import { allChoiceModels } from './lookups.ts';
import { buildModelChoiceSections } from './sections.ts';
import { credentialSourceOf, managedByokIds, modelDisplayName } from './sourceNames.ts';

/** What a picker of an agent's models reads. Sections stay the same object while nothing changes. */
export interface HarnessModelSections {
  manifests: readonly HarnessManifest[] | null | undefined;
  config: ModelConfig | undefined;
  /** The user's sources are still on their way. */
  configPending: boolean;
  /** Unset until they are known: before that, no model counts as withdrawn. */
  models: readonly Model[] | undefined;
  /** What a model is called or, out of reach of the service, was called last. */
  nameOf: (model: string) => string | undefined;
  sections: ModelChoiceSections;
  loading: boolean;
}

export interface HarnessModelsOptions {
  /** False shows the plain list of the user's current source. */
  withChoices?: boolean;
}

export function useHarnessModelSections(
  harness: string,
  { withChoices = true }: HarnessModelsOptions = {},
): HarnessModelSections {
  const t = useT();
  const manifests = useManifests();
  const { config, failed } = useModelConfigState();
  const managedIds = useManagedIds(config);
  const choices = useHarnessChoices(withChoices ? harness : undefined);
  const { groups = null, isUnknown, defaultChoice } = choices ?? {};
  const { unavailableSubscriptions: unavailable } = choices ?? {};

  // Without choices there is still the plain list of whatever source the user has set.
  const needsCatalog = !withChoices || (choices !== undefined && !groups);
  const catalogSource = needsCatalog && config ? credentialSourceOf(config) : undefined;
  const catalog = useCatalogModels(harness, catalogSource);
  const needsNames = useMemo(() => groups !== null && groupsNeedEnrichment(groups), [groups]);
  const platform = useCatalogModels(harness, needsNames ? 'gateway_issued' : undefined);

  const platformModels = platform?.models;
  const catalogModels = catalogSource ? catalog?.models : undefined;
  const found = useMemo(() => {
    const sections = buildModelChoiceSections(
      {
        groups: groups && enrichModels(groups, platformModels ?? []),
        catalogModels: catalogModels ?? [],
        defaultChoice,
        unavailable,
        managedIds,
      },
      t,
    );
    // The plain list holds no source that the user may have chosen.
    const known = isUnknown ? undefined : (catalogModels ?? undefined);
    return { sections, models: groups ? allChoiceModels(sections) : known };
  }, [groups, isUnknown, platformModels, catalogModels, defaultChoice, unavailable, managedIds, t]);

  const { account } = useAppServices();
  const lastNames = useStore(account.store, ({ modelNames }) => modelNames);
  const { models } = found;
  const nameOf = useCallback(
    (model: string) => {
      const name = modelDisplayName(model, models);
      return name === model ? (lookUp(lastNames, model) ?? (models && model)) : name;
    },
    [models, lastNames],
  );

  const configPending = !config && !failed;
  const isSettled = groups !== null || (needsCatalog && (config ? catalog !== undefined : failed));
  return { manifests, config, configPending, ...found, nameOf, loading: !isSettled };
}

export interface OtherHarnessSections {
  harness: string;
  sections: ModelChoiceSections;
}

const NO_CHOICES: AccountState['choicesByHarness'] = {};

/** What the other agents could run on, for a menu that is open. */
export function useOtherHarnessSections(
  current: string,
  harnesses: readonly string[],
  isOpen: boolean,
): readonly OtherHarnessSections[] {
  const t = useT();
  const { account } = useAppServices();
  const managedIds = useManagedIds(useModelConfig());
  const revision = useStore(account.store, ({ revision: latest }) => latest);
  const choices = useStore(account.store, (state) =>
    isOpen ? state.choicesByHarness : NO_CHOICES,
  );
  // Callers may make their list anew each time.
  const others = harnesses.filter((harness) => harness !== current).join('\n');

  useEffect(() => {
    if (!isOpen || !others) return;
    for (const harness of others.split('\n')) void account.ensureChoices(harness);
  }, [account, others, isOpen, revision]);

  return useMemo(
    () =>
      others.split('\n').flatMap((harness) => {
        const known = lookUp(choices, harness);
        if (!known) return [];
        const { groups } = known;
        return { harness, sections: buildModelChoiceSections({ groups, managedIds }, t) };
      }),
    [others, choices, managedIds, t],
  );
}

function useManagedIds(config: ModelConfig | undefined): readonly string[] {
  return useMemo(() => (config ? managedByokIds(config) : []), [config]);
}
