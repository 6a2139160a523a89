import { deepEqual } from '@qd/core/deepEqual.ts';
import type { SystemPrefs } from '@qd/core/ipc/records.ts';
import { isRecord } from '@qd/core/json.ts';
import type { Log } from '../log/fileLog.ts';
import { readJsonFile, writeJsonFile } from '../stateFile.ts';

export interface SystemPrefsOptions {
  file: string;
  /** Called with each change before it is written. */
  onChange: (prefs: SystemPrefs) => void;
  log: Log;
}

export interface SystemPrefsStore {
  load: () => Promise<void>;
  get: () => SystemPrefs;
  keepInMenuBar: () => boolean;
  /** What isn't a preference is ignored. Answers all preferences as they are then. */
  set: (changes: Partial<SystemPrefs>) => Promise<SystemPrefs>;
}

const DEFAULTS: SystemPrefs = {
  keepInMenuBar: true,
  defaultRunLocation: 'auto',
  autoCheckUpdates: true,
  autoDownloadUpdates: true,
};
const isBoolean = (value: unknown) => typeof value === 'boolean';
/** What counts as a value of each. */
const RULES: { readonly [Key in keyof SystemPrefs]: (value: unknown) => boolean } = {
  keepInMenuBar: isBoolean,
  defaultRunLocation: (value) => value === 'auto' || value === 'cloud',
  autoCheckUpdates: isBoolean,
  autoDownloadUpdates: isBoolean,
};

/** What the user has set for the app as a whole, on this computer. */
export function createSystemPrefs({ file, onChange, log }: SystemPrefsOptions): SystemPrefsStore {
  let prefs = DEFAULTS;
  let loading: Promise<void> | null = null;

  function load(): Promise<void> {
    loading ??= readJsonFile(file).then((stored) => {
      prefs = withChanges(DEFAULTS, stored);
    });
    return loading;
  }

  async function set(changes: Partial<SystemPrefs>): Promise<SystemPrefs> {
    // A change that overtook the load would write defaults over what is stored.
    await load();
    const next = withChanges(prefs, changes);
    if (deepEqual(next, prefs)) return { ...prefs };

    prefs = next;
    onChange({ ...next });
    try {
      await writeJsonFile(file, next);
    } catch (error) {
      const reason = (error as Error).message;
      log(`[system-prefs] 保存失败（本次已生效，下次启动恢复原设置）：${reason}`);
    }
    return { ...next };
  }

  return {
    load,
    get: () => ({ ...prefs }),
    keepInMenuBar: () => prefs.keepInMenuBar,
    set,
  };
}

function withChanges(prefs: SystemPrefs, changes: unknown): SystemPrefs {
  if (!isRecord(changes)) return { ...prefs };
  const valid = Object.entries(RULES).filter(([key, isValid]) => isValid(changes[key]));
  return { ...prefs, ...Object.fromEntries(valid.map(([key]) => [key, changes[key]])) };
}
