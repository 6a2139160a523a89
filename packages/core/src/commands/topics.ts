/** What each command on the bus takes. The handlers stand in the features named by the area. */
export interface CommandPayloads {
  'drawer.open': DrawerOpenPayload;
  'drawer.close': { sessionId?: string };
  /** Shows the cloud server's desktop over the whole window, for pages without a drawer. */
  'desktop.open': { sessionId: string; takeover: boolean };
  'settings.open': { paneId: string; anchor?: string };
  /** Settles when the dialog is gone. */
  'settings.addModelSource': { kind: 'sub' | 'key'; onDone?: () => void };
  'account.openPicker': { sessionId?: string; reason?: string };
  'composer.insert': { sessionId?: string; text: string; mode?: 'append' | 'replace' };
  'composer.focus': { sessionId?: string };
  /** Opens the session's page. */
  'session.focus': { sessionId: string; seq?: number };
  /** The user has read the session up to `seq`. */
  'session.seen': { sessionId: string; seq: number };
  'sidebar.refresh': { sessionIds?: string[] };
  /** An account elsewhere has been connected. */
  'connectors.changed': Record<string, never>;
  'localrun.openExecLog': { machineId: string; workspaceId?: string; sessionId?: string };
  'sessionImport.changed': Record<string, never>;
  'sessionImport.refresh': Record<string, never>;
  'sync.openConflicts': { projectId: string };
  'sync.startFirstSync': { projectId: string };
}

export type CommandTopic = keyof CommandPayloads;

/** Everything but `type` and `sessionId` is a parameter of the tab. */
export interface DrawerOpenPayload {
  type: string;
  sessionId?: string;
  /** Names the tab of a subagent, a plan and a web preview; a preview without one is its address. */
  toolCallId?: string;
  planId?: string;
  tabId?: string;
  url?: string;
  [param: string]: unknown;
}
