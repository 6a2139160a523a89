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

const accountsOf = new WeakMap<AppServices, Accounts>();

export function getAccounts(app: AppServices): Accounts {
  const known = accountsOf.get(app);
  if (known) return known;
  const accounts: Accounts = {
    data: app.account,
    prefs: createModelPrefsStore(app.platform.storage),
    picker: createPickerRequests(),
  };
  accountsOf.set(app, accounts);
  return accounts;
}
