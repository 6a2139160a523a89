import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { SessionGroups } from '@qd/contracts/sidebar.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import { activeRunStates, isListedSession, sessionSide } from '../../sessions/sessionState.ts';
import { sidebarTexts } from '../sidebarTexts.ts';
import { isStandaloneSession, sessionHomeGroup } from './sessionGroups.ts';
import type { SidebarPart } from './sidebarModel.ts';

// Where chats may be moved, and why not. A target is a project's id, or null for Recents.

/** What this computer can do for projects in local folders. */
export interface HereInfo {
  canLocal: boolean;
  /** Of this installation, once the service knows it. */
  deviceId?: string;
}

export interface MoveContext {
  sessions: readonly Session[];
  projects: readonly Project[];
  groups: SessionGroups;
  here: HereInfo;
}

/** Why a chat can't go to a place; empty when it can. */
export type SessionMoveBlock =
  | ''
  | 'immovable'
  | 'readonly'
  | 'here'
  | 'noProject'
  | 'notReady'
  | 'setupFailed'
  | 'busy'
  | 'crossPart';

const MAX_FAMILY_STEPS = 64;

/** What the rules look at, as it is now. */
export function moveContext(
  sync: { data: { getState: () => Omit<MoveContext, 'sessions'> } },
  { sessions }: Pick<AppStores, 'sessions'>,
): MoveContext {
  const { projects, groups, here } = sync.data.getState();
  return { sessions: [...sessions.getState().byId.values()], projects, groups, here };
}

/** The device that alone can use a project, '' when nobody knows which. Null: this one can, too. */
export function projectElsewhere(
  project: Pick<Project, 'run_location' | 'local_device_id'> | undefined,
  { canLocal, deviceId }: HereInfo,
): string | null {
  if (project?.run_location !== 'local') return null;
  const { local_device_id = '' } = project;
  const isHere = canLocal && (local_device_id === '' || local_device_id === deviceId);
  return isHere ? null : local_device_id;
}

/** A chat and those that agents started from it, level by level: they move together. */
export function sessionFamily(sessions: readonly Session[], sessionId: string): Session[] {
  const children = sessions.filter((session) => spawnParentOf(session) && isListedSession(session));
  const family = new Set([sessionId]);
  let steps = 0;
  // The set grows while it is walked through.
  for (const parent of family) {
    steps += 1;
    if (steps > MAX_FAMILY_STEPS) break;
    for (const child of children) {
      if (child.parent_session_id === parent) family.add(child.session_id);
    }
  }
  const byId = new Map(sessions.map((session) => [session.session_id, session]));
  return [...family].flatMap((id) => byId.get(id) ?? []);
}

/** The chat from which an agent started this one. */
export function spawnParentOf({
  spawned,
  parent_session_id,
}: Pick<Session, 'spawned' | 'parent_session_id'>): string | undefined {
  return spawned ? parent_session_id || undefined : undefined;
}

function isBusySession({ state }: Pick<Session, 'state'>): boolean {
  return state === 'remote' || activeRunStates.includes(state);
}

function readinessBlock({ state }: Pick<Project, 'state'>): SessionMoveBlock {
  if (state === 'failed') return 'setupFailed';
  return state === 'creating' || state === 'deleted' ? 'notReady' : '';
}

/** Where the chat's own project lives. One that isn't listed counts as a cloud project. */
export function homePartOf(
  { project_id }: Pick<Session, 'project_id'>,
  { projects }: Pick<MoveContext, 'projects'>,
): SidebarPart {
  return sessionSide(findProject(projects, project_id) ?? {});
}

export function sessionMoveBlock(
  session: Session,
  target: string | null,
  context: MoveContext,
): SessionMoveBlock {
  const { sessions, projects, groups, here } = context;
  const isElsewhere = (id: string | undefined) =>
    projectElsewhere(findProject(projects, id), here) !== null;

  if (isBoundToParent(session, sessions)) return 'immovable';
  if (isElsewhere(session.project_id)) return 'readonly';
  if (target === sessionHomeGroup(session, groups)) return 'here';
  if (target === null) return '';
  const project = findProject(projects, target);
  if (!project) return 'noProject';
  const unready = readinessBlock(project);
  if (unready) return unready;
  if (isElsewhere(target)) return 'readonly';
  if (isStandaloneSession(session)) return isFamilyBusy(session, sessions) ? 'busy' : '';
  return homePartOf(session, context) === sessionSide(project) ? '' : 'crossPart';
}

function isBoundToParent(session: Session, sessions: readonly Session[]): boolean {
  const parentId = spawnParentOf(session);
  if (!parentId) return false;
  const parent = sessions.find(({ session_id }) => session_id === parentId);
  return !isListedSession(session) || (parent !== undefined && isListedSession(parent));
}

function isFamilyBusy({ session_id }: Session, sessions: readonly Session[]): boolean {
  return sessionFamily(sessions, session_id).some(isBusySession);
}

function findProject(projects: readonly Project[], id: string | undefined): Project | undefined {
  return id ? projects.find(({ project_id }) => project_id === id) : undefined;
}

const blockTexts = {
  immovable: sidebarTexts.moveImmovable,
  readonly: sidebarTexts.moveReadonly,
  here: sidebarTexts.moveHere,
  noProject: sidebarTexts.moveNoProject,
  notReady: sidebarTexts.moveNotReady,
  setupFailed: sidebarTexts.moveSetupFailed,
  busy: sidebarTexts.moveBusy,
};

function moveBlockText(block: Exclude<SessionMoveBlock, ''>, homePart: SidebarPart): TextPair {
  if (block !== 'crossPart') return blockTexts[block];
  return homePart === 'local' ? sidebarTexts.moveCrossLocal : sidebarTexts.moveCrossCloud;
}

/** Why a chat can't go there, in words. Empty when it can; `here` when there is nothing to do or say. */
export function moveCheck(
  session: Session,
  target: string | null,
  context: MoveContext,
  t: Translate,
): string {
  const block = sessionMoveBlock(session, target, context);
  if (block === '' || block === 'here') return block;
  return t(moveBlockText(block, homePartOf(session, context)));
}

/**
 * What a chat's menu says of moving it: null without such an entry, else why the entry is disabled,
 * or nothing when it can be used.
 */
export function moveEntryState(
  session: Session,
  context: MoveContext,
  t: Translate,
): string | null {
  const block = sessionMoveBlock(session, null, context);
  if (block === 'immovable') return null;
  if (block === 'readonly') return t(sidebarTexts.moveReadonly);
  const isBusy = isStandaloneSession(session) && isFamilyBusy(session, context.sessions);
  return isBusy ? t(sidebarTexts.moveBusy) : '';
}
