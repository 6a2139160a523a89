import { createBrowserScheduler } from '@qd/browser/scheduler.ts';
import { LANG_PREF_KEY, languageFromPref, languageFromSystem } from '@qd/core/language.ts';
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import type { Language } from '@qd/core/text.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import { createHostSender, type Log } from './hostSender.ts';

export interface LangSync {
  current: () => Language;
  /** Reads the stored choice and tells the host. Never fails, and soon gives up waiting. */
  start: (storage: PlatformStorage) => Promise<void>;
  /** The same storage, which also notices the interface storing another language. */
  wrapStorage: (storage: PlatformStorage) => PlatformStorage;
}

const LANG_READ_TIMEOUT_MS = 500;

/** Keeps the host's dialogs, menus and notifications in the language of the interface. */
export function createLangSync(
  bridge: DesktopBridge,
  system: readonly unknown[] | undefined,
  log?: Log,
): LangSync {
  const send = createHostSender(bridge, log);
  let current = languageFromSystem(system);
  let sent: Language | undefined;
  let hasUserPicked = false;

  async function tellHost(): Promise<void> {
    if (current === sent) return;
    sent = current;
    // Forgotten after a failure, so that the next change or start tells it again.
    if (!(await send('app:setLanguage', { lang: current }))) sent = undefined;
  }

  function pick(choice: unknown): void {
    const language = languageFromPref(choice);
    if (!language) return;
    current = language;
    void tellHost();
  }

  return {
    current: () => current,
    async start(storage) {
      const stored = await readWithin(LANG_READ_TIMEOUT_MS, storage);
      // Whoever chose a language meanwhile wants that one.
      if (!hasUserPicked) pick(stored);
      void tellHost();
    },
    wrapStorage: (storage) => ({
      ...storage,
      set(namespace, key, value) {
        if (namespace === 'prefs' && key === LANG_PREF_KEY) {
          hasUserPicked = true;
          pick(value);
        }
        return storage.set(namespace, key, value);
      },
    }),
  };
}

async function readWithin(timeoutMs: number, storage: PlatformStorage): Promise<unknown> {
  const reading = storage.get('prefs', LANG_PREF_KEY);
  try {
    return await withTimeout(createBrowserScheduler(), reading, timeoutMs, () => new Error());
  } catch {
    // Slow or broken storage: the system's language serves.
    return undefined;
  }
}
