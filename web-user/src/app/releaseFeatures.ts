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

export const RELEASE_FEATURES: ReleaseFeatures = {
  d2Exec: true,
  d1Harness: false,
  d3Sync: false,
  d4Import: true,
};
