// Whoever sells access to models, and how the user's keys and accounts there are called.

export * from './accountNames.ts';
export * from './byokProviders.ts';
export * from './keyRows.ts';
export { ProviderGlyph } from './ProviderGlyph.tsx';
export { recommendedModels } from './recommendedModels.ts';
