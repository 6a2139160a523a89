import type { SessionGroups, SidebarPrefs } from '@qd/contracts/sidebar.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { createAskAgain } from '../../services/askAgain.ts';
import {
  applyGroupPatches,
  capGroupMap,
  diffGroupMap,
  normalizeGroupMap,
  sameGroupMap,
  type GroupPatch,
} from '../model/sessionGroups.ts';
import type { SidebarData } from './sidebarState.ts';
import type { StoredPrefs } from './storedPrefs.ts';

const GROUPS_KEY = 'sidebar.sessionGroups';
const MIGRATED_KEY = 'sidebar.sessionGroupsMigrated';

export interface ArrangementOptions {
  call: ApiClient['call'];
  workspaceId: string;
  data: SidebarData;
  stored: StoredPrefs;
  isKnown: (sessionId: string) => boolean;
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
}

export type PrefsPatch = Partial<Pick<SidebarPrefs, 'org' | 'project_order'>>;

/** Shown at once, and until the service has answered. */
interface Change {
  prefs?: PrefsPatch;
  groups?: GroupPatch;
}

/**
 * How the user has arranged the lists. The service keeps it for all devices.
 *
 *   shown = what the service told last + the changes that it hasn't answered yet
 *
 * Changes are sent one after the other, each built on the answer before it, so that none of them
 * brings back what another has changed.
 */
export function createArrangement(options: ArrangementOptions) {
  const { call, workspaceId: workspace_id, data, stored, isKnown, scheduler } = options;
  const again = createAskAgain(scheduler, () => void refresh());
  let confirmed: SidebarPrefs | null = null;
  /** Groups that only this computer has so far. */
  let localGroups: SessionGroups | undefined;
  let isMigrated = false;
  let changes: readonly Change[] = [];
  let lastTurn: Promise<unknown> = Promise.resolve();
  let storedGroups: SessionGroups | undefined;

  function show(): void {
    const patches = changes.map(({ groups = {} }) => groups);
    const groups = applyGroupPatches(knownGroups(), patches);
    let prefs = confirmed;
    for (const change of changes) if (prefs && change.prefs) prefs = { ...prefs, ...change.prefs };
    data.setState((state) => ({
      prefs,
      groups: sameGroupMap(state.groups, groups) ? state.groups : groups,
    }));
    if (storedGroups && sameGroupMap(storedGroups, groups)) return;
    storedGroups = groups;
    void stored.write(GROUPS_KEY, groups);
  }

  function knownGroups(): SessionGroups {
    return localGroups ?? normalizeGroupMap(confirmed?.session_groups);
  }

  /** Takes in what the service tells, unless something newer is known. */
  function take(prefs: SidebarPrefs): void {
    if (updatedMs(prefs) >= updatedMs(confirmed)) {
      confirmed = prefs;
      const hasGroups = Object.keys(normalizeGroupMap(prefs.session_groups)).length > 0;
      if (isMigrated || hasGroups) localGroups = undefined;
    }
    show();
  }

  const ask = () => call('workspace.GetSidebarPrefs', { workspace_id });

  /** Undefined after a failure. */
  async function askPatiently(): Promise<SidebarPrefs | undefined> {
    try {
      const prefs = await ask();
      again.done();
      return prefs;
    } catch (error) {
      again.failed(error);
      return undefined;
    }
  }

  async function refresh(): Promise<void> {
    const prefs = await askPatiently();
    if (!prefs) return;
    take(prefs);
    migrate();
  }

  /** Sends what only this computer has to a service that has nothing. A later load tries again. */
  function migrate(): void {
    if (isMigrated) return;
    if (Object.keys(localGroups ?? {}).length > 0) sendGroups({}).catch(() => undefined);
    else finishMigration();
  }

  /** Asks the service, and for what is stored here. What came of it is taken in by the returned function. */
  async function read(): Promise<() => void> {
    const [prefs, groups, flag] = await Promise.all([
      askPatiently(),
      stored.read(GROUPS_KEY),
      stored.read(MIGRATED_KEY),
    ]);
    return () => {
      // Who can't tell must not send old groups again.
      isMigrated ||= flag === true || !stored.isReadable(MIGRATED_KEY);
      storedGroups ??= normalizeGroupMap(groups);
      if (!confirmed) localGroups ??= storedGroups;
      if (prefs) take(prefs);
      else show();
      if (prefs) migrate();
    };
  }

  /** The service refuses what was built on something older than it has. */
  async function update(fieldsOf: () => Partial<SidebarPrefs>): Promise<void> {
    const fields = fieldsOf();
    const { updated_at } = confirmed ?? {};
    const answer = await call('workspace.UpdateSidebarPrefs', {
      workspace_id,
      ...fields,
      ...(updated_at && { updated_at }),
    });
    take({ ...confirmed, ...fields, ...answer, workspace_id });
  }

  /** Sends a change when its turn comes, with what is true then. */
  function send(change: Change, fieldsOf: () => Partial<SidebarPrefs>): Promise<void> {
    changes = [...changes, change];
    show();
    const turn = lastTurn.then(async () => {
      try {
        // Without knowing what other devices did, a list of all groups would undo it.
        if (!confirmed && change.groups) take(await ask());
        await update(fieldsOf).catch(async (error: unknown) => {
          // Moves go well with those of others. An order of projects would undo theirs.
          if (!change.groups || !isApiErrorCode(error, 'CONFLICT')) throw error;
          take(await ask());
          await update(fieldsOf);
        });
        changes = changes.filter((other) => other !== change);
        if (change.groups) finishMigration();
        show();
      } catch (error) {
        changes = changes.filter((other) => other !== change);
        show();
        // It may have been made all the same, and the next change must not be as old as this one.
        void askPatiently().then((prefs) => prefs && take(prefs));
        throw error;
      }
    });
    lastTurn = turn.catch(() => undefined);
    return turn;
  }

  function sendGroups(groups: GroupPatch): Promise<void> {
    return send({ groups }, () => ({
      session_groups: capGroupMap(applyGroupPatches(knownGroups(), [groups]), isKnown),
    }));
  }

  function finishMigration(): void {
    localGroups = undefined;
    if (isMigrated) return;
    isMigrated = true;
    void stored.write(MIGRATED_KEY, true);
  }

  return {
    read,
    /** Loads it alone. Never rejects. */
    refresh,
    /** Nobody needs it any more. */
    stop: again.done,

    /** What another device changed. */
    receive(prefs: SidebarPrefs): void {
      if (prefs.workspace_id === workspace_id) take(prefs);
    },

    async setGroups(groups: SessionGroups): Promise<void> {
      const patch = diffGroupMap(data.getState().groups, capGroupMap(groups, isKnown));
      if (Object.keys(patch).length > 0) await sendGroups(patch);
    },

    /** Chats that are gone need no place. */
    forget(gone: ReadonlySet<string>): void {
      const ids = Object.keys(data.getState().groups).filter((id) => gone.has(id));
      if (ids.length === 0) return;
      sendGroups(Object.fromEntries(ids.map((id) => [id, null]))).catch(() => undefined);
    },

    update: (prefs: PrefsPatch): Promise<void> => send({ prefs }, () => prefs),
  };
}

function updatedMs(prefs: SidebarPrefs | null): number {
  return parseTimeMs(prefs?.updated_at) ?? -Infinity;
}
