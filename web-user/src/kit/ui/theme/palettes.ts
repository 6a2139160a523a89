import type { TextPair } from '@qd/core/text.ts';

export type ThemeMode = 'light' | 'dark' | 'auto';

/** The colour families, each with a light and a dark form of its own name. */
export const PALETTES = [
  {
    id: 'midnight',
    name: { zh: '午夜蓝', en: 'Midnight' },
    light: { zh: '柔白', en: 'Soft White' },
    dark: { zh: '石墨', en: 'Graphite' },
  },
  {
    id: 'sand',
    name: { zh: '暖砂', en: 'Warm Sand' },
    light: { zh: '米黄', en: 'Limestone' },
    dark: { zh: '墨绿', en: 'Ink Green' },
  },
  {
    id: 'iris',
    name: { zh: '鸢石', en: 'Iris Slate' },
    light: { zh: '岩白', en: 'Chalk' },
    dark: { zh: '烟紫', en: 'Smoky Violet' },
  },
] as const satisfies readonly { id: string; name: TextPair; light: TextPair; dark: TextPair }[];

export type PaletteId = (typeof PALETTES)[number]['id'];

export function isPaletteId(value: unknown): value is PaletteId {
  return PALETTES.some(({ id }) => id === value);
}

export function isThemeMode(value: unknown): value is ThemeMode {
  return value === 'light' || value === 'dark' || value === 'auto';
}
