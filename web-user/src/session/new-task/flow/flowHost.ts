import type { Attachment } from '@qd/contracts/events.ts';
import type { CreateSessionRequest } from '@qd/contracts/session.ts';
import type { RunLocation } from '@qd/core/platform/localRun.ts';
import type { HarnessChoices } from '@qd/core/stores/account.ts';
import type { HeldThreadStore } from '#app/heldThreads.ts';
import type {
  FirstMessage,
  HandoffDraft,
  PendingNewStore,
  PendingNewTask,
} from '#app/shell/index.ts';
import type { PlanState } from '#app/workspace/index.ts';
import type { NewTaskChoice, SourcePick } from '#models/model-choice/index.ts';

/** What the flow asks of the page and the app around it. */
export interface NewTaskFlowHost {
  /** The whole task runs on this computer. */
  isLocalRun: () => boolean;
  fullAccessIntro: RiskQuestion;
  vmAdminRisk: RiskQuestion;
  /** Whether the cloud server can take a task. If not, `resume` is called once it can. */
  requireVm: (resume: () => void) => boolean;
  plan: Pick<PlanState, 'unpaid' | 'reload'>;
  held: HeldThreadStore;
  pending: Pick<PendingNewStore, 'put' | 'change'>;
  /** What the agent can run on. Undefined when that isn't known soon. */
  modelChoices: (harness: string) => Promise<HarnessChoices | undefined>;
  /** Gives the id of the new session. The same key never makes a second one. */
  createSession: (request: CreateSessionRequest, createKey: string) => Promise<string>;
  /** Makes the session known here, and starts it if it runs on this computer. */
  afterCreate: (sessionId: string, start: SessionBeginning) => Promise<void>;
  /** Deletes a session of which nothing ran, and tells why. Null when something may have run. */
  discardLocal: (sessionId: string, error: unknown) => Promise<string | null>;
  /** Keeps the current choice for the next task, with the source that the user picked for it. */
  rememberChoice: (picked: NewTaskChoice, source: SourcePick | undefined) => void;
  uploadAttachment: (
    sessionId: string,
    file: File,
    execMachineId: string | undefined,
  ) => Promise<Attachment>;
  /** Settles once the page of sessions can be drawn, or never will be. */
  loadSessionPage: () => Promise<unknown>;
  /** Settles once nothing covers the page: a list in which the user looks for something must stay. */
  pageUncovered: () => Promise<void>;
  /** Whether the user still looks at the page that shows the task. */
  isInView: (task: PendingNewTask) => boolean;
  /** Tells a user who looks at something else of a failure, and offers the page that shows it. */
  tellElsewhere: (text: string, task: PendingNewTask) => void;
  /** What the user has written below the message since. It goes on with them. */
  takeLaterDraft: () => Pick<HandoffDraft, 'text' | 'files'> | undefined;
  /** Sends what the session's page has not taken. */
  sendFirst: (sessionId: string, message: FirstMessage) => void;
  navigate: (path: string, state?: { firstToken?: string; focusComposer: true }) => void;
}

/** Something that a user has to agree to once. */
export interface RiskQuestion {
  isOpen: () => boolean;
  markAnswered: () => void;
}

export interface SessionBeginning {
  runLocation: RunLocation;
  text: string;
  harness: string;
  model?: string;
}
