import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import { createContext, use, type DragEvent, type RefObject } from 'react';
import type { Moves, WatchNearness } from '#kit/ui/index.ts';
import type { FoldStore } from './foldStore.ts';

/** What all rows look at, each for the little that concerns it. */
export interface ListView {
  /** The chat whose page is open. */
  readonly activeId: string | undefined;
  /** The chats that wait while the user works on the cloud server. */
  readonly heldIds: ReadonlySet<string>;
  /** The row whose menu is open. */
  readonly menuId: string | undefined;
  /** Rows can be dragged. */
  readonly canDrag: boolean;
}

/** A click: the keys that were down, and 0 for one by key. */
export type RowClick = Pick<MouseEvent, 'altKey' | 'ctrlKey' | 'metaKey' | 'detail'>;

/** The menu of one row. */
export interface RowMenuRequest {
  id: string;
  /** Gets the focus back. */
  anchor: RefObject<HTMLElement | null>;
  /** Where the pointer was at a right click. */
  at?: { x: number; y: number };
}

/** What rows and heads share. It stays the same, so that none of them draws again for it. */
export interface ListContextValue {
  view: Store<ListView>;
  fold: FoldStore;
  watchNearness: WatchNearness;
  /** Nothing leads to pages that don't exist. */
  pages: Readonly<Record<'hasProject' | 'hasProjectSettings' | 'hasNewTask', boolean>>;
  openChat: (sessionId: string, click: RowClick) => void;
  /** The row of the open chat is there. */
  showOpenChat: (row: Element) => void;
  openPage: (path: string) => void;
  /** Pins a project, or takes the pin off. */
  pinProject: (projectId: string, isPinned: boolean) => void;
  /** What moves a project up and down in its list, where that is possible. */
  projectMoves: (projectId: string) => Moves;
  /** Asks first. */
  deleteProject: (project: Project) => void;
  startDrag: (event: DragEvent, sessionId: string, title: string) => void;
  endDrag: () => void;
  /** Pins a chat, or takes the pin off. */
  pin: (session: Session) => void;
  /** Opens the menu of a row, or closes it. Absent where rows have none. */
  toggleMenu?: (request: RowMenuRequest) => void;
}

const NO_IDS: ReadonlySet<string> = new Set();

export function createListView(): Store<ListView> {
  return createStore<ListView>({
    activeId: undefined,
    heldIds: NO_IDS,
    menuId: undefined,
    canDrag: false,
  });
}

export const ListContext = createContext<ListContextValue | null>(null);

export function useList(): ListContextValue {
  const list = use(ListContext);
  if (!list) throw new Error('缺少 Sidebar');
  return list;
}
