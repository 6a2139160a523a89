import type { Platform } from '@qd/core/platform/platform.ts';
import { initI18n, type LanguageOptions } from '../text/language.ts';

/** Where "prefs" keeps the language that the user chose. The desktop app's host follows it too. */
const LANGUAGE_KEY = 'qd.lang';

/** Begins in the system's language and goes on in the one that is stored, if any. */
export async function initLanguage({ appInfo, storage }: Platform): Promise<void> {
  let hasChanged = false;
  const options: LanguageOptions = {
    system: systemLanguages(appInfo),
    onChange(code) {
      hasChanged = true;
      // Without it, the next start begins in the system's language again.
      storage.set('prefs', LANGUAGE_KEY, code).catch(() => undefined);
    },
  };
  initI18n(options);

  const stored = await storage.get('prefs', LANGUAGE_KEY).catch(() => undefined);
  // Whoever chose a language meanwhile wants that one.
  if (stored !== undefined && !hasChanged) initI18n({ ...options, initial: stored });
}

function systemLanguages(appInfo: Platform['appInfo']): string[] {
  try {
    return appInfo().languages;
  } catch {
    return [];
  }
}
