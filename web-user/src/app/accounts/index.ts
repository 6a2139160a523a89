// The signed-in user's model sources, agents and balance, loaded once for all screens.

export { createAccountDataService, type AccountData } from './accountData.ts';
export {
  useCatalogModels,
  useHarnessChoices,
  useManifests,
  useModelConfig,
  useModelConfigState,
  useRefreshChoices,
} from './useAccountData.ts';
