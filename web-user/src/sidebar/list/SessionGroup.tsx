import type { Project } from '@qd/contracts/project.ts';
import {
  memo,
  useCallback,
  useMemo,
  useRef,
  useState,
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
} from 'react';
import { flushSync } from 'react-dom';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { sidebarTexts } from '#app/session-lists/index.ts';
import type { PendingTask } from '#app/tasks/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { useGrowingCount, useNearWindow, useStillOrder } from '#kit/ui/index.ts';
import { ProjectGroup } from '../project/index.ts';
import { groupFoldKey, isUnfolded } from './foldStore.ts';
import { GroupMark } from './GroupMark.tsx';
import { useList } from './listContext.ts';
import { ListHead } from './ListHead.tsx';
import { PendingRow } from './PendingRow.tsx';
import { createRootsSelector, type ListRoot, type ListRow, type Unfolded } from './rowTree.ts';
import { SessionRow } from './SessionRow.tsx';

/** Of a project, until the user asks for more. */
const SHOWN_ROOTS = 5;
const NONE: readonly string[] = [];

export interface SessionGroupProps {
  id: string;
  /** Without one, the group isn't a project's. */
  project?: Project;
  /** The computer that alone has the project's folder; empty when nobody knows which. */
  elsewhere?: string;
  /** Its part of the sidebar is folded. */
  isHidden: boolean;
  /** Stands where the window begins. */
  isFirst: boolean;
  /** Tasks that have no chat yet. They show also while the group is folded. */
  pending?: readonly PendingTask[];
}

/** Chats that belong together, below the name of what they belong to. */
export const SessionGroup = memo(function SessionGroup(props: SessionGroupProps) {
  const { id, project, elsewhere, isHidden, isFirst, pending } = props;
  const t = useT();
  const { view, fold, watchNearness } = useList();
  const isOpen = useStore(fold, isUnfolded(groupFoldKey(id)));
  const section = useRef<HTMLElement>(null);
  const sorted = useStore(useAppServices().stores.sidebar, ({ groups }) => groups[id] ?? NONE);
  const ids = useStillOrder(sorted, String, section);
  const [unfolded, unfold] = useUnfolded();
  const isNear = useNearWindow(watchNearness, section, isFirst);
  const hasOpenChat = useStore(view, ({ activeId }) => ids.includes(activeId ?? ''));
  const isDrawn = (isNear || hasOpenChat) && !isHidden;

  function head(): ReactNode {
    if (project) {
      return (
        <ProjectGroup
          project={project}
          elsewhere={elsewhere}
          isOpen={isOpen}
          mark={<GroupMark ids={ids} />}
          onFold={() => fold.toggle(groupFoldKey(id))}
        />
      );
    }
    if (id === 'flat') return null;
    return (
      <ListHead
        title={t(id === 'pinned' ? sidebarTexts.pinned : sidebarTexts.recent)}
        foldKey={groupFoldKey(id)}
        mark={<GroupMark ids={ids} />}
      />
    );
  }

  return (
    <section
      ref={section}
      className="sb-group"
      data-group={id}
      data-open={isOpen ? '1' : '0'}
      data-ro={elsewhere === undefined ? undefined : ''}
      hidden={isHidden}
      style={isDrawn ? undefined : roomFor(isOpen ? ids.length : 0)}
    >
      {isDrawn && head()}
      {isDrawn && pending && (
        <ul className="sb-list">
          {pending.map((task) => (
            <PendingRow key={task.id} task={task} />
          ))}
        </ul>
      )}
      {isDrawn && isOpen && (
        <ul className="sb-list">
          {id === 'pinned' ? (
            ids.map((sessionId) => <SessionRow key={sessionId} id={sessionId} />)
          ) : (
            <Rows
              ids={ids}
              unfolded={unfolded}
              unfold={unfold}
              isCut={project !== undefined}
              showsPlaces={id === 'flat'}
            />
          )}
          {ids.length === 0 && !pending && <EmptyLine id={id} />}
        </ul>
      )}
    </section>
  );
});

/**
 * As much as a project takes once it is drawn, unless it has sub-chats. Else a chat that is brought
 * into view would leave it again while those above it are drawn.
 */
function roomFor(chats: number): CSSProperties {
  const rows = `${Math.min(chats, SHOWN_ROOTS) + 1} * var(--h-row)`;
  return { height: `calc(${rows}${chats > SHOWN_ROOTS ? ' + var(--h-md)' : ''})` };
}

function EmptyLine({ id }: { id: string }) {
  const t = useT();
  if (id !== 'recent' && id !== 'flat') return null;
  return (
    <li className="sb-empty">
      {t(id === 'flat' ? sidebarTexts.noChats : sidebarTexts.recentEmpty)}
    </li>
  );
}

type Unfold = (kind: keyof Unfolded, sessionId: string) => void;

/** What is open within the group, as long as the sidebar is there. */
function useUnfolded(): [Unfolded, Unfold] {
  const [unfolded, setUnfolded] = useState<Unfolded>({ kids: new Set(), done: new Set() });
  const unfold = useCallback<Unfold>((kind, sessionId) => {
    setUnfolded((state) => {
      const ids = new Set(state[kind]);
      if (!ids.delete(sessionId)) ids.add(sessionId);
      return { ...state, [kind]: ids };
    });
  }, []);
  return [unfolded, unfold];
}

interface RowsProps {
  ids: readonly string[];
  unfolded: Unfolded;
  unfold: Unfold;
  /** Only the first ones show at first. */
  isCut: boolean;
  /** The chats come from everywhere. */
  showsPlaces: boolean;
}

function Rows({ ids, unfolded, unfold, isCut, showsPlaces }: RowsProps) {
  const { sessions } = useAppServices().stores;
  const { view, watchNearness } = useList();
  const roots = useStore(
    sessions,
    useMemo(() => createRootsSelector(ids, unfolded), [ids, unfolded]),
  );
  const [showsAll, setShowsAll] = useState(false);
  const openRoot = useStore(view, ({ activeId }) =>
    roots.find(({ family }) => family.includes(activeId ?? '')),
  );
  const isCutNow = isCut && !showsAll;
  /** The open chat shows wherever it stands. */
  const isKeptBack = (root: ListRoot, position: number) =>
    isCutNow && position >= SHOWN_ROOTS && root !== openRoot;
  const rows = roots
    .filter((root, position) => !isKeptBack(root, position))
    .flatMap((root) => root.rows);
  const keptBack = roots.filter(isKeptBack);
  const end = useRef<HTMLLIElement>(null);
  const count = useGrowingCount(watchNearness, end, rows.length);
  const unfoldKids = useCallback((id: string) => unfold('kids', id), [unfold]);

  return (
    <>
      {rows
        .slice(0, count)
        .map((row) =>
          row.kind === 'chat' ? (
            <SessionRow
              key={row.id}
              id={row.id}
              depth={row.depth}
              childCount={row.childCount}
              isUnfolded={unfolded.kids.has(row.id)}
              onUnfold={unfoldKids}
              showsPlace={showsPlaces && row.depth === 0}
            />
          ) : (
            <DoneRow key={`${row.id} ${row.isEnd}`} row={row} onToggle={unfold} />
          ),
        )}
      {count < rows.length && <li ref={end} aria-hidden />}
      {isCut && (showsAll ? roots.length > SHOWN_ROOTS : keptBack.length > 0) && (
        <MoreRow isOpen={showsAll} hidden={keptBack} onToggle={() => setShowsAll(!showsAll)} />
      )}
    </>
  );
}

interface DoneRowProps {
  row: ListRow & { kind: 'done' };
  onToggle: Unfold;
}

/** Stands for the finished ones among a chat's sub-chats. */
function DoneRow({ row, onToggle }: DoneRowProps) {
  const t = useT();
  const { id, depth, count, isOpen, isEnd } = row;
  return (
    <li>
      <button
        type="button"
        className="sb-fold"
        style={{ '--sb-depth': `${depth * 14}px` } as CSSProperties}
        aria-expanded={isOpen}
        onClick={() => onToggle('done', id)}
      >
        {isEnd ? t(sidebarTexts.collapse) : t(sidebarTexts.doneFold, { n: count })}
      </button>
    </li>
  );
}

interface MoreRowProps {
  isOpen: boolean;
  /** What it shows once it is pressed. */
  hidden: readonly ListRoot[];
  onToggle: () => void;
}

function MoreRow({ isOpen, hidden, onToggle }: MoreRowProps) {
  const t = useT();
  const ids = useMemo(() => hidden.flatMap(({ family }) => family), [hidden]);
  const row = useRef<HTMLLIElement>(null);

  function toggle({ detail }: MouseEvent): void {
    flushSync(onToggle);
    // The line has moved away from where it was pressed.
    if (isOpen) row.current?.scrollIntoView({ block: 'nearest' });
    // Whoever uses the keys goes on with what has appeared, and doesn't land behind it.
    else if (detail === 0) focusChat(row.current?.parentElement, ids[0]);
  }
  return (
    <li ref={row}>
      <button type="button" className="sb-more" aria-expanded={isOpen} onClick={toggle}>
        <span>{t(isOpen ? sidebarTexts.showLess : sidebarTexts.showMore)}</span>
        {!isOpen && <GroupMark ids={ids} />}
      </button>
    </li>
  );
}

function focusChat(list: HTMLElement | null | undefined, id = ''): void {
  list?.querySelector<HTMLElement>(`[data-sid="${CSS.escape(id)}"] > button`)?.focus();
}
