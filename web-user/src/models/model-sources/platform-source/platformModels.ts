import type { Model } from '@qd/contracts/models.ts';

/** The most models that a source of the platform offers at a time. */
export const PLATFORM_MODELS_MAX = 200;

export function isRecommendedModel({ recommended, tier }: Model): boolean {
  return recommended === true || tier === 'recommended';
}

/** The names of a catalog: what is recommended, what the user had chosen, then everything else. */
export function platformModelOrder(catalog: readonly Model[], chosen: readonly string[]): string[] {
  const listed = new Set(catalog.map(({ name }) => name));
  const rankOf = ({ recommended_rank = Number.MAX_VALUE }: Model) => recommended_rank;
  const recommended = catalog
    .filter(isRecommendedModel)
    .toSorted((a, b) => rankOf(a) - rankOf(b))
    .map(({ name }) => name);
  return [...new Set([...recommended, ...chosen.filter((name) => listed.has(name)), ...listed])];
}

export function findModels(
  names: readonly string[],
  recordOf: (name: string) => Model | undefined,
  query: string,
): string[] {
  const wanted = query.trim().toLowerCase();
  return names.filter((name) =>
    `${recordOf(name)?.display_name ?? ''} ${name}`.toLowerCase().includes(wanted),
  );
}

/** Takes a model out, or adds it at the end while there is room. */
export function togglePlatformModel(chosen: readonly string[], model: string): readonly string[] {
  if (chosen.includes(model)) return chosen.filter((name) => name !== model);
  return chosen.length < PLATFORM_MODELS_MAX ? [...chosen, model] : chosen;
}
