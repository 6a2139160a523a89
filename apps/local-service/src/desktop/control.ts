import type { DesktopControlChangedEvent, DesktopStatus } from '@qd/contracts/desktop.ts';
import type { Session } from '@qd/contracts/session.ts';
import { defineTable, type ServiceState } from '../state.ts';

/** Who works on a workspace's desktop. Tests put rows of their own. */
export interface Desktop {
  /** What the server says of its desktop; the truth when absent. */
  state?: DesktopStatus['state'];
  controller?: { user_id: string; since: string };
  /** Grows with each grant, also over restarts: clients remember theirs. */
  control_epoch?: number;
}

export const desktops = defineTable<Desktop>('desktops');

const WORKING_STATES: ReadonlySet<string> = new Set(['starting', 'running']);

/** A page hands control back when it goes. One that is loaded again takes it once more within this time. */
const RETURN_MS = 15_000;

interface Departure {
  controller: NonNullable<Desktop['controller']>;
  /** Tells the chats of it. */
  timer: NodeJS.Timeout;
}

/** Grants mouse and keyboard of the desktops, to one page at a time. */
export function createControl(state: ServiceState) {
  /** Users who have just gone, by workspace. */
  const departures = new Map<string, Departure>();
  // Who had control when the service ended has no stream any more.
  for (const desktop of desktops(state).values()) delete desktop.controller;

  function tell(workspaceId: string): void {
    const userId = state.workspaces.get(workspaceId)?.user_id;
    const event: DesktopControlChangedEvent = { workspace_id: workspaceId };
    if (userId) state.notifyUser(userId, 'desktop.control_changed', event);
  }

  return {
    /** A new grant, whoever has the last one. */
    take(workspaceId: string, user_id: string): number {
      const { controller, ...desktop } = desktops(state).get(workspaceId) ?? {};
      const departure = departures.get(workspaceId);
      const before = controller ?? departure?.controller;
      const isSame = before?.user_id === user_id;
      const since = isSame ? before.since : new Date(state.now()).toISOString();
      if (isSame) clearTimeout(departure?.timer);
      departures.delete(workspaceId);
      const control_epoch = (desktop.control_epoch ?? 0) + 1;
      const row = { ...desktop, control_epoch, controller: { user_id, since } };
      desktops(state).set(workspaceId, row);
      tell(workspaceId);
      return control_epoch;
    },

    /** Whether that grant still counts. */
    holds(workspaceId: string, epoch: number): boolean {
      const { controller, control_epoch } = desktops(state).get(workspaceId) ?? {};
      return controller !== undefined && control_epoch === epoch;
    },

    /**
     * Ends the grant, and notes in the chats whose agents are at work that the user was there, unless
     * that one soon comes back.
     */
    end(workspaceId: string): void {
      const { controller, ...desktop } = desktops(state).get(workspaceId) ?? {};
      if (!controller) return;
      desktops(state).set(workspaceId, desktop);
      const duration_seconds = Math.round((state.now() - Date.parse(controller.since)) / 1000);
      const tasks = tasksOn(state, workspaceId);
      const timer = setTimeout(() => {
        departures.delete(workspaceId);
        for (const { session_id } of tasks) {
          const desktop_control = { duration_seconds };
          state.sessions
            .get(session_id)
            ?.append('status', { status: 'desktop_control_ended', desktop_control });
        }
      }, RETURN_MS);
      departures.set(workspaceId, { controller, timer: timer.unref() });
      tell(workspaceId);
    },

    close(): void {
      for (const { timer } of departures.values()) clearTimeout(timer);
    },
  };
}

/** The sessions whose agents are at work on the workspace's server. */
export function tasksOn({ sessions }: ServiceState, workspaceId: string): Session[] {
  return [...sessions.values()]
    .map(({ session }) => session)
    .filter(
      ({ workspace_id, run_location, state }) =>
        workspace_id === workspaceId && run_location !== 'local' && WORKING_STATES.has(state),
    );
}
