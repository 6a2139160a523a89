import type { Session } from '@qd/contracts/session.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { activeRunStates } from '../../sessions/sessionState.ts';
import { isStandaloneSession } from '../model/sessionGroups.ts';
import { buildSidebarModel, type SidebarModel } from '../model/sidebarModel.ts';
import { createChatLists } from './chatLists.ts';
import { deriveSidebar } from './deriveSidebar.ts';
import { pickSubscribedProjects } from './followedProjects.ts';
import type { ProjectList } from './projectList.ts';
import type { SeenMarks } from './seenMarks.ts';
import type { SidebarData } from './sidebarState.ts';

export interface SidebarListingOptions {
  data: SidebarData;
  stores: Pick<AppStores, 'sessions' | 'sidebar'>;
  realtime: Pick<RealtimeClient, 'connectionStatus' | 'subscribeProjects'>;
  marks: SeenMarks;
  projects: ProjectList;
  /** Nobody has told what changed in a project before it was followed. */
  onFollowed: () => void;
}

/** Works out what is listed from all that is known, and follows the projects that matter for it. */
export function createSidebarListing(options: SidebarListingOptions) {
  const { data, stores, realtime, marks, projects, onFollowed } = options;
  const chats = createChatLists();
  let isRunning = false;
  let isChanging = false;
  let isFollowing = true;
  let followed: ReadonlySet<string> = new Set();

  const records = () => [...stores.sessions.getState().byId.values()];

  function model(): SidebarModel {
    const { projects: list, prefs, groups } = data.getState();
    return buildSidebarModel({
      sessions: records(),
      projects: list,
      projectOrder: prefs?.project_order ?? [],
      groups,
    });
  }

  function refresh(): void {
    // A load may end after the next workspace has taken over.
    if (!isRunning || isChanging) return;
    marks.meet(stores.sessions.getState().byId.values());
    const { prefs, loaded } = data.getState();
    const isFlat = prefs?.org === 'flat';
    const isUnread = (session: Session) => marks.isUnread(session);
    const listed = model();
    stores.sidebar.setState((before) => deriveSidebar(before, listed, { isFlat, isUnread }));
    chats.update([...listed.pinned, ...listed.all]);
    // A connection that opens later tells so, and all that was missed is asked for.
    if (follow(listed) && realtime.connectionStatus === 'open') onFollowed();
    if (loaded) projects.findFor(listed.recent);
  }

  /** Tells whether there are more than before. */
  function follow(listed = model()): boolean {
    const ids = isFollowing ? pickSubscribedProjects(data.getState().projects, listed) : [];
    if (ids.length === followed.size && ids.every((id) => followed.has(id))) return false;
    const before = followed;
    followed = new Set(ids);
    realtime.subscribeProjects(ids);
    return ids.some((id) => !before.has(id));
  }

  function setFollowing(isWanted: boolean): void {
    isFollowing = isWanted;
    follow();
  }

  /** The service doesn't report all that goes on to this page. */
  function mayMissNews(): boolean {
    if (realtime.connectionStatus !== 'open') return true;
    return records().some((session) => {
      const isReported = isStandaloneSession(session) || followed.has(session.project_id ?? '');
      return activeRunStates.includes(session.state) && !isReported;
    });
  }

  return {
    /** The chats that are listed, for all who show chats elsewhere. */
    chats,
    /** All that is listed now, in order. */
    model,
    records,
    followed: () => followed,
    /** Follows the projects, or none. */
    setFollowing,

    /** Shows several changes together. */
    atOnce(change: () => void): void {
      isChanging = true;
      try {
        change();
      } finally {
        isChanging = false;
        refresh();
      }
    },

    mayMissNews,

    /** Lists what is known from now on. Returns the end. */
    start(): () => void {
      isRunning = true;
      isFollowing = true;
      const stop = joinUndos([stores.sessions.subscribe(refresh), data.subscribe(refresh)]);
      refresh();
      return () => {
        stop();
        isRunning = false;
        setFollowing(false);
      };
    },
  };
}
