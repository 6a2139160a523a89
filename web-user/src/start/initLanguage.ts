import { LANG_PREF_KEY } from '@qd/core/language.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { initI18n, type LanguageOptions } from '#kit/text/language.ts';

/** Begins in the system's language and goes on in the one that is stored, if any. */
export async function initLanguage({ appInfo, storage }: Platform): Promise<void> {
  let hasChanged = false;
  const options: LanguageOptions = {
    system: systemLanguages(appInfo),
    onChange(code) {
      hasChanged = true;
      // Without it, the next start begins in the system's language again.
      storage.set('prefs', LANG_PREF_KEY, code).catch(() => undefined);
    },
  };
  initI18n(options);

  const stored = await storage.get('prefs', LANG_PREF_KEY).catch(() => undefined);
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
