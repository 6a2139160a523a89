import type { SidebarPart } from '#app/session-lists/index.ts';

// The places of the sidebar that drags begin and end at, and how these look meanwhile.

/** What a drag gives to rows, heads and groups. */
type DragMark = 'mv-src' | 'mv-no' | 'mv-hot' | 'mv-before' | 'mv-after';

const MARKS: readonly DragMark[] = ['mv-src', 'mv-no', 'mv-hot', 'mv-before', 'mv-after'];

export function groupAt(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('.sb-group') : null;
}

/** The group whose head this is, or a part of it. */
export function groupOfHead(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element && !target.closest('.sb-list') ? groupAt(target) : null;
}

export function rowAt(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('.sb-row[data-sid]') : null;
}

/** What would unfold here: the key of a group, or of a whole part, such as "cloud:". */
export function foldedAt(target: EventTarget | null): string | undefined {
  const part = target instanceof Element && target.closest<HTMLElement>('.sb-part:not(.open)');
  if (part) return part.dataset.part === 'flat' ? undefined : `${part.dataset.part}:`;
  const group = groupAt(target);
  return group?.dataset.open === '0' ? group.dataset.group : undefined;
}

function groupsOfPart(root: HTMLElement, part: SidebarPart): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(`.sb-group[data-group^="${part}:"]`)];
}

/** All that belongs to a part: its head, its groups and the way to its first project. */
export function placesOfPart(root: HTMLElement, part: SidebarPart): Element[] {
  const others = root.querySelectorAll(`:is(.sb-part, .sb-ghost)[data-part="${part}"]`);
  return [...groupsOfPart(root, part), ...others];
}

export function mark(elements: Iterable<Element>, name: DragMark): void {
  for (const element of elements) element.classList.add(name);
}

export function unmark(root: HTMLElement, names: readonly DragMark[] = MARKS): void {
  for (const name of names) {
    for (const element of root.querySelectorAll(`.${name}`)) element.classList.remove(name);
  }
}
