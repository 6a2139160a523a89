import type { Session } from '@qd/contracts/session.ts';
import type { SessionGroups } from '@qd/contracts/sidebar.ts';
import { translate } from '#kit/text/language.ts';
import { uiErrorText } from '../services/errorText.ts';
import {
  applyGroupPatches,
  isStandaloneSession,
  moveCheck,
  moveContext,
  projectGroupKey,
  RECENTS,
  regroupPatch,
  sessionFamily,
  sessionHomeGroup,
  sidebarTexts,
} from '../session-lists/index.ts';
import { sessionSide } from '../sessions/sessionState.ts';
import type { ActionContext } from './actionContext.ts';
import { offerUndo } from './undoNotices.ts';

type MoveActionContext = Omit<ActionContext, 'api'>;

/**
 * Shows a chat and its family elsewhere: in a project or, for null, under Recents. A chat from outside
 * any project moves into one for good. Returns whether a move has begun; a toast tells the rest.
 */
export function moveSession(
  context: MoveActionContext,
  sessionId: string,
  target: string | null,
): boolean {
  const { sync, stores, toast } = context;
  const session = stores.sessions.getState().byId.get(sessionId);
  if (!session) return false;
  const now = moveContext(sync, stores);
  const refusal = moveCheck(session, target, now, translate);
  if (refusal) {
    if (refusal !== 'here') toast(refusal);
    return false;
  }
  if (target !== null && isStandaloneSession(session)) {
    void moveStandaloneIntoProject(context, session, target);
    return true;
  }

  const family = sessionFamily(now.sessions, sessionId);
  const groups = regroupPatch(now.groups, family, target);
  if (!groups) return false;
  void regroup(context, { family, target, before: now.groups, groups });
  return true;
}

interface Regrouping {
  /** The moved chat comes first. */
  family: readonly Session[];
  target: string | null;
  before: SessionGroups;
  groups: SessionGroups;
}

async function regroup(context: MoveActionContext, move: Regrouping): Promise<void> {
  const { sync, toast } = context;
  const { family, target, before, groups } = move;
  const session = family[0]!;
  const { session_id } = session;
  const place = placeOf(context, target);
  const from_group = sessionHomeGroup(session, before) ?? RECENTS;
  const to_group = target ?? RECENTS;

  context.openGroup?.(place.groupKey);
  try {
    await sync.setGroups(groups);
  } catch {
    toast(translate(sidebarTexts.moveFailed), { error: true });
    return;
  }
  const note = sync.noteRegroup({ session_id, from_group, to_group });
  offerUndo(context, { msg: place.movedText, undo });

  async function undo(): Promise<boolean> {
    const back = family.map(({ session_id: id }) => [
      id,
      Object.hasOwn(before, id) ? before[id] : null,
    ]);
    try {
      const shown = sync.data.getState().groups;
      await sync.setGroups(applyGroupPatches(shown, [Object.fromEntries(back)]));
    } catch {
      return false;
    }
    void noteUndo();
    return true;
  }

  /** It names the note that it takes back, so that one has to be there first. */
  async function noteUndo(): Promise<void> {
    const undo_of_seq = await note;
    if (undo_of_seq === undefined) return;
    void sync.noteRegroup({
      session_id,
      from_group: to_group,
      to_group: from_group,
      undo_of_seq,
    });
  }
}

async function moveStandaloneIntoProject(
  context: MoveActionContext,
  { session_id }: Session,
  projectId: string,
): Promise<void> {
  const { sync, toast, confirm, openGroup } = context;
  const { name, groupKey, movedText } = placeOf(context, projectId);
  if (!(await confirm(translate(sidebarTexts.moveRunConfirm, { name })))) return;
  try {
    await sync.moveToProject(session_id, projectId);
  } catch (error) {
    toast(translate(sidebarTexts.moveRunFailed, { error: uiErrorText(error) }), { error: true });
    return;
  }
  openGroup?.(groupKey);
  toast(movedText);
}

/** Where a moved chat shows. */
function placeOf({ sync }: Pick<MoveActionContext, 'sync'>, target: string | null) {
  const { projects } = sync.data.getState();
  const project = projects.find(({ project_id }) => project_id === target);
  const name = project?.name ?? target ?? '';
  return {
    name,
    groupKey: project ? projectGroupKey(sessionSide(project), project.project_id) : 'recent',
    movedText:
      target === null
        ? translate(sidebarTexts.movedRecent)
        : translate(sidebarTexts.movedTo, { name }),
  };
}
