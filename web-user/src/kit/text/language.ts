import { languageFromPref, languageFromSystem } from '@qd/core/language.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { formatMessage, type Language, type TextTemplate, type TextValues } from '@qd/core/text.ts';

// One language per page. It stands outside the app object, so that the sign-in page and error
// screens have it too.

/** The languages of the interface. `name` is shown as it is, whatever the current language. */
export const LANGUAGES = [
  { code: 'zh', name: '简体中文', en: 'Chinese (Simplified)' },
  { code: 'en', name: 'English', en: 'English' },
] as const;

export interface LanguageOptions {
  /** A stored choice. Goes before `system` when it names a language. */
  initial?: unknown;
  /** What the system prefers, the first choice first. */
  system?: readonly unknown[];
  /** Told of every later change, to store it. */
  onChange?: (code: string) => void;
}

let current = 'zh';
let options: LanguageOptions = {};
const changes = createListeners<void>();

/** Takes the place of any earlier call. Returns the removal of its own `onChange`. */
export function initI18n(newOptions: LanguageOptions = {}): () => void {
  options = newOptions;
  applyCode(languageFromPref(options.initial) ?? languageFromSystem(options.system));
  changes.emit();

  return () => {
    if (options === newOptions) options = {};
  };
}

export function setLanguage(code: string): void {
  if (code === current) return;
  applyCode(code);
  options.onChange?.(code);
  changes.emit();
}

export function currentLang(): Language {
  return current === 'zh' ? 'zh' : 'en';
}

/** The language as it was chosen, for the picker that chose it. */
export function languageCode(): string {
  return current;
}

/** Returns the removal of the subscriber. */
export const subscribeLanguage: (subscriber: () => void) => () => void = changes.add;

/** The text in the language of this moment. Components use `useT`, which follows changes. */
export function translate(pair: TextTemplate, values?: TextValues): string {
  return formatMessage(pair, currentLang(), values);
}

function applyCode(code: string): void {
  current = code;
  // Tests and tools use texts without a page.
  if (typeof document !== 'undefined') {
    document.documentElement.lang = currentLang() === 'zh' ? 'zh-CN' : 'en';
  }
}
