import type { SessionState } from '@qd/contracts/session.ts';
import {
  useCallback,
  useEffect,
  useImperativeHandle,
  useMemo,
  useState,
  type ReactNode,
  type Ref,
} from 'react';
import { matchPath, useLocation, useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { SplitHandle } from '#app/feature.ts';
import { useStore } from '#app/useStore.ts';
import { useLatest, useWideLayout } from '#kit/ui/index.ts';
import {
  SplitShellContext,
  SplitViewContext,
  type SplitController,
  type SplitShell,
} from './splitContext.ts';
import {
  clearCell,
  dropSessions,
  emptyCellOf,
  EMPTY_SPLIT,
  followRoute,
  type SplitState,
} from './splitState.ts';
import { loadSplitState, saveSplitState } from './splitStorage.ts';
import { useChatDrag } from './useChatDrag.tsx';

export interface SplitProviderProps extends SplitShell {
  userId: string;
  ref?: Ref<SplitHandle>;
  children: ReactNode;
}

interface Held {
  state: SplitState;
  /**
   * The way on which the last change leads. The address follows a moment later; until then the panes
   * show where it will be.
   */
  way?: { from: string; to: string | null };
}

/** Keeps the panes in line with the address, over reloads too. It never changes the address by itself. */
export function SplitProvider({
  userId,
  sessions,
  projects,
  titleOf,
  ref,
  children,
}: SplitProviderProps) {
  const available = useWideLayout();
  const navigate = useNavigate();
  const { pathname: path } = useLocation();
  const [held, setHeld] = useState<Held>(() => ({ state: loadSplitState(userId) }));

  const way = held.way?.from === path ? held.way : undefined;
  const routeId = way ? way.to : sessionIdOf(path);
  const isFollowing = available && (way !== undefined || hasPanes(path));
  const followed = isFollowing ? followRoute(held.state, routeId) : held.state;
  const state = dropSessions(followed, usePutAway(followed));
  if (state !== held.state || way !== held.way) setHeld({ state, way });
  useEffect(() => saveSplitState(userId, state), [userId, state]);

  const latest = useLatest({ path, routeId, state });
  const commit = useCallback<SplitController['commit']>(
    (next, open) => {
      const { path: from, routeId: openId } = latest.current;
      const isLeaving = open !== undefined && (open !== openId || !hasPanes(from));
      if (!isLeaving) {
        setHeld((before) => ({ ...before, state: next }));
        return;
      }
      setHeld({ state: next, way: { from, to: open } });
      void navigate(open === null ? '/' : `/sessions/${encodeURIComponent(open)}`);
    },
    [latest, navigate],
  );
  const markGone = useCallback<SplitController['markGone']>(
    (id) => setHeld((before) => ({ ...before, state: emptyCellOf(before.state, id) })),
    [],
  );
  const remove = useCallback<SplitController['remove']>(
    (id) => {
      const { routeId: openId, state: now } = latest.current;
      if (id === openId) commit(clearCell(now, now.act), null);
      else commit(dropSessions(now, [id]));
    },
    [latest, commit],
  );

  const { drag, startDrag, endDrag, image } = useChatDrag(path);
  const view = available ? state : EMPTY_SPLIT;
  const controller = useMemo(
    () => ({
      available,
      view,
      routeId,
      commit,
      markGone,
      remove,
      drag,
      startDrag,
      endDrag,
    }),
    [available, view, routeId, commit, markGone, remove, drag, startDrag, endDrag],
  );
  useImperativeHandle(ref, () => controller, [controller]);

  return (
    <SplitShellContext
      value={useMemo(() => ({ sessions, projects, titleOf }), [sessions, projects, titleOf])}
    >
      <SplitViewContext value={controller}>
        {children}
        {image}
      </SplitViewContext>
    </SplitShellContext>
  );
}

const PANE_PAGES = ['/', '/new/:projectId', '/pending/:taskId', '/sessions/:sessionId'];

/** Whether the page at this path is one that panes show. */
export function hasPanes(path: string): boolean {
  return PANE_PAGES.some((pattern) => matchPath(pattern, path));
}

function sessionIdOf(path: string): string | null {
  return matchPath('/sessions/:sessionId', path)?.params.sessionId ?? null;
}

const PUT_AWAY: readonly (SessionState | undefined)[] = ['archived', 'deleted'];

/** The sessions in the panes that the user has archived or deleted meanwhile. */
function usePutAway({ cells }: SplitState): string[] {
  const ids = useStore(useAppServices().stores.sessions, ({ byId }) =>
    cells.filter((id) => id !== null && PUT_AWAY.includes(byId.get(id)?.state)).join(' '),
  );
  return ids === '' ? [] : ids.split(' ');
}
