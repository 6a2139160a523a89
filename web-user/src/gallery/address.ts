import { isPaletteId, type PaletteId, type ThemeMode, isThemeMode } from '#kit/ui/index.ts';
import { SECTIONS, type SectionName } from './sections.ts';

/** What the page shows, as its address says: `#sand-dark,en,controls`, each part optional. */
export interface Address {
  palette: PaletteId;
  mode: ThemeMode;
  language: 'zh' | 'en';
  /** All of them without one. */
  section: SectionName | undefined;
}

export function readAddress(hash: string): Address {
  const parts = hash.slice(1).split(',');
  const [palette, mode] = parts.find((part) => part.includes('-'))?.split('-') ?? [];
  const section = parts.find((part) => Object.hasOwn(SECTIONS, part));
  return {
    palette: isPaletteId(palette) ? palette : 'midnight',
    mode: isThemeMode(mode) ? mode : 'light',
    language: parts.includes('zh') ? 'zh' : 'en',
    section: section as SectionName | undefined,
  };
}

export function writeAddress({ palette, mode, language, section }: Address): string {
  return `#${[`${palette}-${mode}`, language, section].filter(Boolean).join(',')}`;
}
