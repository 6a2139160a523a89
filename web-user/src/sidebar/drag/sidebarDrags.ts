import type { Session } from '@qd/contracts/session.ts';
import { moveSession, type ActionContext } from '#app/session-actions/index.ts';
import {
  dropTargetOf,
  homePartOf,
  isStandaloneSession,
  moveCheck,
  moveContext,
  partOfGroup,
  projectOfGroup,
  sessionMoveBlock,
  sidebarTexts as texts,
  type SidebarPart,
} from '#app/session-lists/index.ts';
import { translate } from '#kit/text/language.ts';
import { foldedAt, groupAt, groupOfHead, mark, placesOfPart, rowAt, unmark } from './dragPlaces.ts';
import { placeProject, type ProjectOrderParts } from './projectOrder.ts';

export interface SidebarDragOptions extends Omit<ActionContext, 'api' | 'stores' | 'sync'> {
  stores: ActionContext['stores'] & ProjectOrderParts['stores'];
  sync: ActionContext['sync'] & ProjectOrderParts['sync'];
  openGroup: (groupKey: string) => void;
}

interface SessionDrag {
  kind: 'session';
  session: Session;
  /** A project, or null for Recents. Absent while the pointer is where the chat can't go. */
  target?: string | null;
}

interface ProjectDrag {
  kind: 'project';
  id: string;
  part: SidebarPart;
  /** The project beside which it would land. */
  target?: string;
  isAfter?: boolean;
}

type Drag = (SessionDrag | ProjectDrag) & {
  source: HTMLElement;
  /** Why it can't be dropped here, to be told when it is let go. */
  refusal?: string;
};

/** How long the pointer rests on something folded before that opens. */
const OPEN_MS = 500;
/** Letting go of a project may count as a click on its head. */
const CLICK_MS = 400;

/**
 * Moves chats between projects, and projects up and down, by dragging them in the sidebar. Rows and
 * heads are draggable by themselves; what the drag carries beyond the sidebar is their matter.
 */
export function followSidebarDrags(
  root: HTMLElement,
  latest: { readonly current: SidebarDragOptions },
): () => void {
  let drag: Drag | undefined;
  let endedMs = -Infinity;
  let folded: string | undefined;
  let openTimer: ReturnType<typeof setTimeout> | undefined;

  function openSoon(key: string | undefined): void {
    if (key === folded) return;
    clearTimeout(openTimer);
    folded = key;
    if (key === undefined) return;
    openTimer = setTimeout(() => {
      latest.current.openGroup(key);
      // A head that is drawn anew has lost its marks.
      paintSoon();
    }, OPEN_MS);
  }

  function end(): Drag | undefined {
    openSoon(undefined);
    const ended = drag;
    drag = undefined;
    if (ended) endedMs = performance.now();
    root.classList.remove('mv-drag');
    unmark(root);
    return ended;
  }

  /** Not at once: the browser takes its picture of what is dragged after this event. */
  function paintSoon(): void {
    const painted = drag;
    requestAnimationFrame(() => {
      if (!painted || painted !== drag) return;
      root.classList.add('mv-drag');
      mark([drag.source], 'mv-src');
      mark(refusingPlaces(drag), 'mv-no');
    });
  }

  function refusingPlaces(now: Drag): Element[] {
    if (now.kind === 'project') return placesOfPart(root, otherPart(now.part));
    const { sync, stores } = latest.current;
    const readOnly = root.querySelectorAll('.sb-group[data-ro]');
    if (isStandaloneSession(now.session)) return [...readOnly];
    const home = homePartOf(now.session, moveContext(sync, stores));
    return [...readOnly, ...placesOfPart(root, otherPart(home))];
  }

  function start(event: DragEvent): void {
    end();
    drag = projectDragOf(event.target) ?? sessionDragOf(event.target, latest.current);
    if (drag?.kind === 'project' && event.dataTransfer) {
      event.dataTransfer.setData('text/plain', `project:${drag.id}`);
      event.dataTransfer.effectAllowed = 'move';
    }
    paintSoon();
  }

  function over(event: DragEvent): void {
    if (!drag) return;
    delete drag.target;
    delete drag.refusal;
    if (drag.kind === 'project') projectOver(drag, event);
    else sessionOver(drag, event);
    if (drag.target === undefined) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
  }

  function sessionOver(now: SessionDrag & Drag, { target }: DragEvent): void {
    openSoon(foldedAt(target));
    const group = groupAt(target);
    const place = group ? dropTargetOf(group.dataset.group ?? '') : undefined;
    const { sync, stores } = latest.current;
    const refusal =
      place === undefined
        ? ''
        : moveCheck(now.session, place, moveContext(sync, stores), translate);
    const isTaken = place !== undefined && refusal === '';
    if (isTaken) now.target = place;
    else if (refusal !== 'here') now.refusal = refusal;

    if (isTaken && group?.classList.contains('mv-hot')) return;
    unmark(root, ['mv-hot']);
    if (isTaken && group) mark([group], 'mv-hot');
  }

  function projectOver(now: ProjectDrag & Drag, { target, clientY }: DragEvent): void {
    unmark(root, ['mv-before', 'mv-after']);
    const group = groupAt(target);
    const key = group?.dataset.group ?? '';
    const part = partOfGroup(key);
    const id = projectOfGroup(key);
    if (!group || !part || !id || id === now.id) return;
    if (part !== now.part) {
      const name = translate(now.part === 'cloud' ? texts.partCloud : texts.partLocal);
      now.refusal = translate(texts.reorderCross, { part: name });
      return;
    }
    if (isPinned(id) !== isPinned(now.id)) {
      now.refusal = translate(texts.reorderPinned);
      return;
    }

    const { top, height } = (group.firstElementChild ?? group).getBoundingClientRect();
    now.target = id;
    now.isAfter = clientY > top + height / 2;
    const next = group.nextElementSibling;
    const nextId = projectOfGroup((next as HTMLElement | null)?.dataset.group ?? '');
    // Between two projects there is one line, wherever the pointer comes from.
    if (now.isAfter && next && nextId && nextId !== now.id) mark([next], 'mv-before');
    else mark([group], now.isAfter ? 'mv-after' : 'mv-before');
  }

  function isPinned(projectId: string): boolean {
    const { projects } = latest.current.sync.data.getState();
    return projects.find(({ project_id }) => project_id === projectId)?.pinned ?? false;
  }

  function leave({ relatedTarget }: DragEvent): void {
    if (!drag || (relatedTarget instanceof Node && root.contains(relatedTarget))) return;
    openSoon(undefined);
    unmark(root, ['mv-hot', 'mv-before', 'mv-after']);
    delete drag.target;
    // Without a place to go to, the pointer hasn't left: a refused drop ends like this.
    if (relatedTarget) delete drag.refusal;
  }

  function drop(event: DragEvent): void {
    if (drag?.target === undefined) return;
    event.preventDefault();
    const dropped = end()!;
    const { target } = dropped;
    if (dropped.kind === 'session') {
      moveSession(latest.current, dropped.session.session_id, target!);
    } else {
      placeProject(latest.current, { ...dropped, target: target! });
    }
  }

  function finish({ dataTransfer }: DragEvent): void {
    const ended = end();
    if (ended?.refusal && dataTransfer?.dropEffect === 'none') latest.current.toast(ended.refusal);
  }

  function endByKey({ key }: KeyboardEvent): void {
    if (key === 'Escape' && drag) end();
  }

  function swallowClick(event: MouseEvent): void {
    const isOfDrag = drag !== undefined || performance.now() - endedMs < CLICK_MS;
    if (!isOfDrag || !partOfGroup(groupOfHead(event.target)?.dataset.group ?? '')) return;
    event.preventDefault();
    event.stopPropagation();
  }

  const listeners = new AbortController();
  const { signal } = listeners;
  root.addEventListener('dragstart', start, { signal });
  root.addEventListener('dragover', over, { signal });
  root.addEventListener('dragleave', leave, { signal });
  root.addEventListener('drop', drop, { signal });
  root.addEventListener('click', swallowClick, { signal, capture: true });
  window.addEventListener('dragend', finish, { signal, capture: true });
  window.addEventListener('keydown', endByKey, { signal, capture: true });
  return () => {
    listeners.abort();
    end();
  };
}

function projectDragOf(target: EventTarget | null): Drag | undefined {
  const group = groupOfHead(target);
  const key = group?.dataset.group ?? '';
  const part = partOfGroup(key);
  if (!group || !part) return undefined;
  const source = group.querySelector<HTMLElement>('.sb-ph') ?? group;
  return { kind: 'project', id: projectOfGroup(key)!, part, source };
}

function sessionDragOf(
  target: EventTarget | null,
  { sync, stores }: SidebarDragOptions,
): Drag | undefined {
  const source = rowAt(target);
  const session = stores.sessions.getState().byId.get(source?.dataset.sid ?? '');
  if (!source || !session) return undefined;
  const block = sessionMoveBlock(session, null, moveContext(sync, stores));
  if (block === 'immovable' || block === 'readonly') return undefined;
  return { kind: 'session', session, source };
}

function otherPart(part: SidebarPart): SidebarPart {
  return part === 'cloud' ? 'local' : 'cloud';
}
