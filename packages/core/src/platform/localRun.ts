import type { Session } from '@qd/contracts/session.ts';
import type { HelperEvent, HelperStatus, QuitRequest, SystemPrefs } from '../ipc/records.ts';
import type { Subscribe } from './ports.ts';

/** The local execution program, as far as the host lets a page speak to it. */
export interface HelperPort {
  status: () => Promise<HelperStatus>;
  onStatusChanged: Subscribe<HelperStatus>;
  restart: () => Promise<void>;
  request: (method: string, params?: unknown) => Promise<unknown>;
  onEvent: Subscribe<HelperEvent>;
}

export type RunLocation = 'cloud' | 'local';
export type DefaultRunLocation = SystemPrefs['defaultRunLocation'];

/** Running sessions on this computer. The desktop app has every member. */
export interface LocalRunPort {
  runLocationChoice: () => RunLocation;
  setRunLocationChoice?: (choice: RunLocation) => void;
  onRunLocationChoiceChanged?: Subscribe<RunLocation>;
  /** Starts a session that was created to run here. Fails when it doesn't start. */
  onSessionCreated: (session: Session, start: SessionStart) => void | Promise<void>;
  /** Asks the one handler for access to a project's folder; true when it was granted. */
  onFolderAuthRequired?: (handler: FolderAuthHandler) => () => void;
  getDefaultRunLocation?: () => Promise<DefaultRunLocation>;
  setDefaultRunLocation?: (location: DefaultRunLocation) => Promise<DefaultRunLocation>;
  /** This computer's id at the service, for whoever is signed in now. */
  thisDeviceId?: () => Promise<string | null>;
  onQuitRequested?: Subscribe<QuitRequest>;
  replyQuit?: (action: 'cancel' | 'whenDone' | 'now') => void;
}

export interface SessionStart {
  run_location?: string;
  initial_message?: string;
  harness?: string;
  model?: string;
}

export type FolderAuthHandler = (request: {
  projectId: string;
  sessionId: string;
}) => Promise<boolean>;
