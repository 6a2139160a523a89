import { onePer } from '@qd/core/onePer.ts';
import type { AppServices } from '#app/appServices.ts';
import type { AccountData } from '#app/accounts/index.ts';
import { createModelPrefsStore, type ModelPrefsStore } from '../remembered/index.ts';
import { createPickerRequests, type PickerRequests } from './pickerRequests.ts';

/** What all model pickers of an app share. */
export interface Accounts {
  readonly data: AccountData;
  /** The models that the user took lately. */
  readonly prefs: ModelPrefsStore;
  readonly picker: PickerRequests;
}

export const getAccounts = onePer((app: AppServices): Accounts => ({
  data: app.account,
  prefs: createModelPrefsStore(app.platform.storage),
  picker: createPickerRequests(),
}));
