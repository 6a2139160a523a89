/*
 * Changes the list of subscription accounts inside the user's model config. Each handler first
 * finds the account among the caller's own, then builds a new list and hands it to
 * `changeModelConfig`, whose result is the answer. The handlers also keep the default sensible:
 * choosing one clears the others of that provider, and removing one passes the role on.
 */
import type { ModelConfig, SubscriptionAccount } from '@qd/contracts/models.ts';
import { PROVIDERS } from '../modelCatalog.ts';
import { changeModelConfig, modelConfigOf } from '../modelChoices.ts';
import { ServiceError, type OperationHandlers, type Owner, type Params } from '../operation.ts';
import { readText, requireText } from '../params.ts';

const MAX_NAME_LENGTH = 32;

/** The user's accounts of subscriptions elsewhere. */
export const subscriptionHandlers = {
  'account.DisconnectSubscription'(params, context): ModelConfig {
    const { account_id, provider, is_default } = subscriptionOf(params, context);
    const left = subscriptionsOf(context).filter((account) => account.account_id !== account_id);
    // The first remaining account of the same provider inherits the default. If the removed one
    // wasn't the default, or was the last of its provider, no entry equals `heir` and the list
    // stays as it is.
    const heir = is_default && left.find((account) => account.provider === provider);
    return changeModelConfig(context, {
      subscriptions: left.map((one) => (one === heir ? { ...one, is_default: true } : one)),
    });
  },

  'account.RenameSubscription'(params, context): ModelConfig {
    const { account_id } = subscriptionOf(params, context);
    // The account's own id goes along so that its present name doesn't count as taken.
    const name = readAccountName(requireText(params, 'name'), context, account_id);
    return changeSubscription(context, account_id, { name });
  },

  'account.SetDefaultSubscription'(params, context): ModelConfig {
    const { account_id, provider } = subscriptionOf(params, context);
    // Defaults are kept per provider: siblings are switched off in the same change, and accounts
    // of other providers pass through untouched.
    return changeModelConfig(context, {
      subscriptions: subscriptionsOf(context).map((account) =>
        account.provider === provider
          ? { ...account, is_default: account.account_id === account_id }
          : account,
      ),
    });
  },

  'account.SetSubscriptionAssistantModel'(params, context): ModelConfig {
    const { account_id } = subscriptionOf(params, context);
    // An empty model becomes undefined, which the spread writes over the old value. That is how
    // the choice is cleared.
    const assistant_model = readText(params, 'model') || undefined;
    return changeSubscription(context, account_id, { assistant_model });
  },
} satisfies OperationHandlers;

export function subscriptionsOf(owner: Owner): SubscriptionAccount[] {
  return modelConfigOf(owner).subscriptions ?? [];
}

/**
 * Looks only among the owner's accounts, so an id that belongs to somebody else is NOT_FOUND, just
 * like one that doesn't exist.
 */
export function subscriptionOf(params: Params, owner: Owner): SubscriptionAccount {
  const id = requireText(params, 'account_id');
  const account = subscriptionsOf(owner).find(({ account_id }) => account_id === id);
  if (!account) throw new ServiceError('NOT_FOUND');
  return account;
}

/**
 * Fields in `fields` replace the old ones even when undefined. An unknown id changes no account,
 * so callers look the account up first.
 */
export function changeSubscription(
  owner: Owner,
  accountId: string,
  fields: Partial<SubscriptionAccount>,
): ModelConfig {
  return changeModelConfig(owner, {
    subscriptions: subscriptionsOf(owner).map((account) =>
      account.account_id === accountId ? { ...account, ...fields } : account,
    ),
  });
}

/** A name that tells the account from the user's others. Those without one go by their provider's. */
export function readAccountName(text: string, owner: Owner, ownId?: string): string {
  const name = text.trim();
  // Counts code points, not UTF-16 units: an emoji such as 😀 counts as 1 here, though its `length`
  // is 2.
  if (name === '' || Array.from(name).length > MAX_NAME_LENGTH) {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'name_invalid' });
  }
  // Compares with the name the user sees, ignoring case. An account without a name thus blocks its
  // provider's name, or the bare provider id if the catalogue has no entry.
  const isTaken = subscriptionsOf(owner).some((account) => {
    const shown = account.name || (PROVIDERS[account.provider]?.name ?? account.provider);
    return account.account_id !== ownId && shown.toLowerCase() === name.toLowerCase();
  });
  if (isTaken) throw new ServiceError('CONFLICT', undefined, { reason: 'name_taken' });
  return name;
}
