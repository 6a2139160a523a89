import { isRecord, parseJson } from '@qd/core/json.ts';
import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '../platform/storage/localStorage.ts';
import {
  applyTheme,
  isPaletteId,
  isThemeMode,
  type PaletteId,
  type ThemeMode,
} from '#kit/ui/index.ts';

/** How the interface looks on this computer, whoever is signed in. */
export interface Appearance {
  version: 2;
  family: PaletteId;
  mode: ThemeMode;
}

/** The mode as the settings show it. */
export type Scheme = 'light' | 'dark' | 'system';

export const APPEARANCE_KEY = 'qd.appearance.v2';
const LEGACY_KEY = 'qd.appearance';
const DEFAULT: Appearance = { version: 2, family: 'midnight', mode: 'auto' };

export function parseAppearance(text: string | null | undefined): Appearance | null {
  const stored = parseJson(text ?? '');
  if (!isRecord(stored) || stored.version !== 2) return null;
  const { family, mode } = stored;
  return isPaletteId(family) && isThemeMode(mode) ? { version: 2, family, mode } : null;
}

export function readAppearance(): Appearance {
  const storage = pageLocalStorage();
  const appearance = parseAppearance(readLocalStorage(storage, APPEARANCE_KEY));
  if (appearance) return appearance;

  const legacy = readLocalStorage(storage, LEGACY_KEY);
  if (legacy !== 'light' && legacy !== 'dark' && legacy !== 'system') return DEFAULT;
  const adopted: Appearance = { ...DEFAULT, mode: schemeToMode(legacy) };
  writeAppearance(adopted);
  return adopted;
}

/** False when it couldn't be kept. */
export function writeAppearance(appearance: Appearance): boolean {
  return writeLocalStorage(pageLocalStorage(), APPEARANCE_KEY, JSON.stringify(appearance));
}

export function applyAppearance({ family, mode }: Appearance): void {
  applyTheme({ family, scheme: mode });
}

export function modeToScheme(mode: ThemeMode): Scheme {
  return mode === 'auto' ? 'system' : mode;
}

export function schemeToMode(scheme: Scheme): ThemeMode {
  return scheme === 'system' ? 'auto' : scheme;
}
