/*
 * Adds, changes, removes and uses the API keys of a user. The keys are a list within the user's
 * model config, and each change writes a whole new list through `changeModelConfig`. Input is read
 * and checked before that write, so a failing call changes nothing. A typed key is reduced to its
 * mask in `readKey`, so the text itself never gets into the list. Vendor models are made up from
 * the catalog and the address, without a request to anyone.
 */
import { randomUUID } from 'node:crypto';
import type { ByokConfig } from '@qd/contracts/models.ts';
import type { ListByokVendorModelsResponse } from '@qd/contracts/modelSources.ts';
import { MODELS } from '../modelCatalog.ts';
import { changeModelConfig, modelConfigOf } from '../modelChoices.ts';
import { ServiceError, type OperationHandlers, type Owner, type Params } from '../operation.ts';
import { invalid, readFlag, readText, requireText } from '../params.ts';

/**
 * Counts the user's own keys. The one that the system manages comes on top.
 */
const MAX_KEYS = 10;
const MAX_MODELS = 200;
/**
 * Measured after the spaces around the label are gone.
 */
const MAX_LABEL_LENGTH = 64;
/** What the plan's key offers until the user chooses. */
const PLAN_KEY_MODELS = ['claude-haiku-5-5', 'gpt-5.5-mini'];

const BAD_ADDRESS = {
  zh: 'Base URL 需要是完整的 https 地址',
  en: 'The base URL has to be a full https address.',
};
const BAD_KEY = { zh: 'API Key 无效', en: 'The API key isn’t valid.' };

/** The user's own keys. Only what may be shown of a key is kept. */
export const modelKeyHandlers = {
  'account.AddByok'(params, context): ByokConfig {
    const keys = keysOf(context);
    // With nine own keys another is taken, with ten it is refused.
    if (keys.filter(({ managed_by }) => managed_by !== 'system').length >= MAX_KEYS) {
      throw new ServiceError('LIMIT_EXCEEDED');
    }
    // `readKey` treats the key as optional, so `requireText` makes sure here that there is one.
    const key: ByokConfig = {
      byok_id: `byok_${randomUUID()}`,
      credential_ref: `cred_${randomUUID()}`,
      ...readKey({ ...params, api_key: requireText(params, 'api_key') }),
      ...addressFields(requireText(params, 'base_url')),
      models: readModels(params),
    };
    changeModelConfig(context, { byoks: [...keys, key] });
    return key;
  },

  'account.UpdateByok'(params, context): ByokConfig {
    const key = keyOf(params, context);
    const address = readText(params, 'base_url');
    const isManaged = key.managed_by === 'system';
    // The plan's key keeps its address and its secret. Either field is enough to be refused,
    // whatever its value.
    if (isManaged && (address ?? params.api_key) !== undefined) throw new ServiceError('FORBIDDEN');
    const isReset = readFlag(params, 'reset_models') === true;
    const models = params.models === undefined ? undefined : readModels(params);
    // Later spreads win, so a reset beats a list in the same call. On the plan's key a list sets
    // `models_customized` to true and a reset to false, and a call with neither keeps it.
    const changed: ByokConfig = {
      ...key,
      ...readKey(params),
      ...(address !== undefined && addressFields(address)),
      ...(models && { models }),
      ...(isReset && { models: PLAN_KEY_MODELS }),
      ...(isManaged && (isReset || models) && { models_customized: !isReset }),
    };
    changeModelConfig(context, {
      byoks: keysOf(context).map((one) => (one === key ? changed : one)),
    });
    return changed;
  },

  'account.RemoveByok'(params, context): void {
    const key = keyOf(params, context);
    if (key.managed_by === 'system') throw new ServiceError('FORBIDDEN');
    changeModelConfig(context, { byoks: keysOf(context).filter((one) => one !== key) });
  },

  'account.ListByokVendorModels'(params, context): ListByokVendorModelsResponse {
    const address = requireText(params, 'base_url');
    const typed = readText(params, 'api_key');
    // Without a typed key the call has to name a stored one, and the address has to match that
    // key's.
    if (typed === undefined) {
      // A stored key never goes to an address that it wasn't stored for.
      const { base_url = '' } = keyOf(params, context);
      if (plainAddress(base_url) !== plainAddress(address)) throw invalid('base_url');
    } else if (typed.includes('bad')) {
      // No vendor is asked, so this text is what makes a typed key count as refused.
      throw new ServiceError('INVALID_ARGUMENT', BAD_KEY, { field: 'api_key' });
    }
    return vendorModelsAt(address);
  },
} satisfies OperationHandlers;

function keysOf(owner: Owner): ByokConfig[] {
  return modelConfigOf(owner).byoks ?? [];
}

/**
 * Looks through this user's keys alone, so another user's id is not found.
 */
function keyOf(params: Params, owner: Owner): ByokConfig {
  const id = requireText(params, 'byok_id');
  const key = keysOf(owner).find(({ byok_id }) => byok_id === id);
  if (!key) throw new ServiceError('NOT_FOUND');
  return key;
}

/** The fields that are given. An empty text leaves nothing behind. */
function readKey(params: Params): Partial<ByokConfig> {
  const label = readText(params, 'label')?.trim();
  // A label of spaces is empty by now, so it passes and clears the old one.
  if (label && label.length > MAX_LABEL_LENGTH) throw invalid('label');
  const key = readText(params, 'api_key');
  const fields = {
    label,
    model: readText(params, 'model'),
    vendor: readText(params, 'vendor'),
    assistant_model: readText(params, 'assistant_model'),
    masked_key: key && maskedKey(key),
  };
  // A missing field gets no entry, so the old value survives the caller's spread. An empty one
  // gets an entry of undefined, which overwrites it: `label: ''` on a key called Work leaves no
  // label.
  return Object.fromEntries(
    Object.entries(fields).flatMap(([name, value]) =>
      value === undefined ? [] : [[name, value === '' ? undefined : value]],
    ),
  );
}

export function readModels({ models }: Params): string[] {
  const isList = Array.isArray(models) && models.every((name) => typeof name === 'string');
  // Takes 1 to 200 names. Clearing the list isn't possible, as an empty one is refused.
  if (!isList || models.length === 0 || models.length > MAX_MODELS) throw invalid('models');
  return models;
}

function maskedKey(key: string): string {
  // Seven characters are shown, which would be most of a short key, so one under twelve shows
  // none.
  return key.length < 12 ? '…' : `${key.slice(0, 3)}…${key.slice(-4)}`;
}

function addressFields(address: string): Partial<ByokConfig> {
  const url = URL.parse(address);
  // `URL.parse` gives null for what it can't read, and null fails the protocol test too. Braces
  // and spaces are looked for in the raw text, since the parser accepts them in places such as the
  // path.
  if (url?.protocol !== 'https:' || /[{}\s]/.test(address)) {
    throw new ServiceError('INVALID_ARGUMENT', BAD_ADDRESS, { field: 'base_url' });
  }
  const isPrivate = /^(localhost|127\.|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)/.test(
    url.hostname,
  );
  // A public address gives undefined, which also clears the mark of an earlier private one when a
  // key is updated.
  return { base_url: address, base_url_private: isPrivate || undefined };
}

function plainAddress(address: string): string {
  return address.trim().replace(/\/$/, '').toLowerCase();
}

/** What is there to choose follows from the address: a gateway has a lot, an empty one nothing. */
function vendorModelsAt(address: string): ListByokVendorModelsResponse {
  if (address.includes('empty')) return { models: [] };
  const isGateway = address.includes('gateway');
  // The first catalog vendor whose name is in the address, else `openai`. The catalog needs a
  // model of that vendor, or the list below would have no names to draw on.
  const vendor = MODELS.find((model) => address.includes(model.vendor ?? ''))?.vendor ?? 'openai';
  const known = MODELS.filter((model) => isGateway || model.vendor === vendor);
  const nameOf = (model: (typeof known)[number]) =>
    isGateway ? `${model.vendor}/${model.name}` : model.name;
  const models = Array.from({ length: isGateway ? 1200 : 12 }, (_, index) => {
    const name = nameOf(known[index % known.length]!);
    // Once the known names run out they start over with a suffix, which keeps them distinct. With
    // five known, indexes 0 to 4 are plain, 5 to 9 end in `-r1`, and 10 and 11 in `-r2`.
    const age = Math.floor(index / known.length);
    return age === 0 ? name : `${name}-r${age}`;
  });
  // Ranks start at 1 and follow the catalog's order.
  const recommended = known
    .filter(({ tier }) => tier === 'recommended')
    .map((model, index) => ({ model: nameOf(model), recommended_rank: index + 1 }));
  return { models, recommended };
}
