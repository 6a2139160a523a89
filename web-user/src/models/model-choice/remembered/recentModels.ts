const RECENT_MODELS_MAX = 5;

/** The list with the name in front, once. */
export function pushRecent(names: readonly string[], name: string): string[] {
  return [name, ...names.filter((other) => other !== name)].slice(0, RECENT_MODELS_MAX);
}

export function parseRecentModels(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const names = value.filter((name): name is string => typeof name === 'string' && name !== '');
  return [...new Set(names)].slice(0, RECENT_MODELS_MAX);
}
