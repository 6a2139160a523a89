import type { CredentialSource, Model } from '@qd/contracts/models.ts';

/** Words in the names of small models, the smallest first. */
const MODEL_SIZE_TIERS: readonly (readonly string[])[] = [
  ['haiku'],
  ['luna'],
  ['mini', 'nano'],
  ['flash', 'lite'],
];

/** From what suits background work best: models that can use tools, are small, and cheap. */
export function sortModels(models: readonly Model[], source: CredentialSource): Model[] {
  // A subscription costs the same whatever it runs.
  const hasPrices = source !== 'user_subscription';
  return models
    .map((model) => ({
      model,
      toolRank: model.supports_tools === false ? 1 : 0,
      tier: sizeTier(model.name),
      price: hasPrices ? priceOf(model) : 0,
    }))
    .toSorted((a, b) => a.toolRank - b.toolRank || a.tier - b.tier || comparePrices(a, b))
    .map(({ model }) => model);
}

/** Whole words alone count: MiniMax isn't "mini". */
function sizeTier(name: string): number {
  const words = name.toLowerCase().split(/[-_./: ]+/);
  const tier = MODEL_SIZE_TIERS.findIndex((sizes) => sizes.some((size) => words.includes(size)));
  return tier === -1 ? MODEL_SIZE_TIERS.length : tier;
}

/** Infinite where a part of it isn't known. */
function priceOf({ input_price_per_mtok_usd, output_price_per_mtok_usd }: Model): number {
  return (input_price_per_mtok_usd ?? Infinity) + (output_price_per_mtok_usd ?? Infinity);
}

function comparePrices(a: { price: number }, b: { price: number }): number {
  return a.price === b.price ? 0 : a.price - b.price;
}
