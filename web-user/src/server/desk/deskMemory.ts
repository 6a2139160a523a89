import { createRouteMemory, type RouteMemory } from '@qd/core/api/desktopRoute.ts';

/** What all views of desktops in a page share. */
export interface DeskMemory {
  /** By workspace, the grant of control that this page has or had last. */
  readonly epochs: Map<string, number>;
  /** Which desktops are to be opened around the service's relay. */
  readonly routes: RouteMemory;
  /** By workspace, the end of the last hand-back: whoever opens next has to see its result. */
  readonly handBacks: Map<string, Promise<void>>;
}

export function createDeskMemory(now: () => number = Date.now): DeskMemory {
  return { epochs: new Map(), routes: createRouteMemory({ now }), handBacks: new Map() };
}

export const pageDeskMemory = createDeskMemory();
