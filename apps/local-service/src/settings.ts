/** Where the service leaves its usual way, set by tests and never kept over a restart. */
export interface Settings {
  /** Messages wait until a paid plan is there. */
  planMissing: boolean;
  /** History pages lack what an older service didn't know. */
  oldHistory: boolean;
}

export const USUAL_SETTINGS: Settings = {
  planMissing: false,
  oldHistory: false,
};
