/** Where the service leaves its usual way, set by tests and never kept over a restart. */
export interface Settings {
  /** Messages wait until a paid plan is there. */
  planMissing: boolean;
  /** Without a paid plan no session is made, either. */
  sessionsNeedPlan: boolean;
  /** How long a new connection waits for its `connected` frame. */
  connectedDelayMs: number;
  /** Signing in to the browser version fails with this code. */
  loginError: string;
  /** The caller's country, as the health check and the region lookup report it. */
  country: string;
  /** The oldest desktop app that the service still talks to. */
  minDesktopVersion: string;
  recommendedDesktopVersion: string;
  /** How many sessions of other tools a user may bring here in a day. */
  importsPerDay: number;
  /** How slow agents of new chats are; null: as slow as the service was told when it started. */
  pace: number | null;
  /** Live desktops can be reached by the direct route alone. */
  brokenRelay: boolean;
}

export const USUAL_SETTINGS: Settings = {
  planMissing: false,
  sessionsNeedPlan: false,
  connectedDelayMs: 0,
  loginError: '',
  country: '',
  minDesktopVersion: '0.1.0',
  recommendedDesktopVersion: '0.1.0',
  importsPerDay: 100,
  pace: null,
  brokenRelay: false,
};
