/** What of this computer's part in tasks is open to users. Features read it when they register. */
export interface ReleaseFeatures {
  /** Cloud tasks may run their tools on this computer and other devices. */
  d2Exec: boolean;
  /** Agents themselves may run on this computer. */
  d1Harness: boolean;
  /** Folders are kept the same here and in the cloud. */
  d3Sync: boolean;
  /** Sessions found on this computer can be imported. */
  d4Import: boolean;
}

export const RELEASE_FEATURES: ReleaseFeatures = readReleaseFeatures();

export interface ReleaseFeatureOptions extends HarnessSwitchOptions {
  /** What users of a release get. Without it the rest shows as well. */
  release?: boolean;
}

export function readReleaseFeatures({
  release = true,
  ...harnessSwitch
}: ReleaseFeatureOptions = {}): ReleaseFeatures {
  if (release) return { d2Exec: true, d1Harness: false, d3Sync: false, d4Import: true };
  return {
    d2Exec: true,
    d1Harness: readHarnessSwitch(harnessSwitch),
    d3Sync: true,
    d4Import: true,
  };
}

/**
 * Opens what releases hide, in a build that was made for it: `npm start -- --unreleased`. A start
 * page calls it before it mounts the interface.
 */
export function openUnreleasedFeatures(): void {
  if (!import.meta.env.VITE_UNRELEASED) return;
  Object.assign(RELEASE_FEATURES, readReleaseFeatures({ release: false, search: '?d1Harness=1' }));
}

const HARNESS_SWITCH_KEY = 'qd.d1Harness';

interface HarnessSwitchOptions {
  storage?: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  /** The query of the page's address. */
  search?: string;
}

/** The address can turn it on (`?d1Harness=1`) and off (`0`), and the page remembers it. */
function readHarnessSwitch({ storage, search }: HarnessSwitchOptions): boolean {
  try {
    const kept = storage ?? window.localStorage;
    const wanted = new URLSearchParams(search ?? window.location.search).get('d1Harness');
    if (wanted === '1') kept.setItem(HARNESS_SWITCH_KEY, '1');
    if (wanted === '0') kept.removeItem(HARNESS_SWITCH_KEY);
    return kept.getItem(HARNESS_SWITCH_KEY) === '1';
  } catch {
    // Without storage or an address nothing is switched on.
    return false;
  }
}
