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
const BOOL_KEYS = ['keepInMenuBar', 'autoCheckUpdates', 'autoDownloadUpdates'] as const;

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
  const next = { ...prefs };
  if (!isRecord(changes)) return next;

  const { defaultRunLocation } = changes;
  if (isRunLocation(defaultRunLocation)) next.defaultRunLocation = defaultRunLocation;
  for (const key of BOOL_KEYS) {
    const value = changes[key];
    if (typeof value === 'boolean') next[key] = value;
  }
  return next;
}

function isRunLocation(value: unknown): value is SystemPrefs['defaultRunLocation'] {
  return value === 'auto' || value === 'cloud';
}
