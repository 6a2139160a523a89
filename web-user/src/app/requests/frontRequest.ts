import { PAGE_MARKS } from '../shortcuts/index.ts';

/**
 * Which of several requests is in front. A new one takes the front at once, unless the user is about to
 * answer the one that is there. What only comes with a chat's history isn't new. When the one in front goes,
 * the next takes its place.
 */
export interface FrontRequest<Asked> {
  readonly requests: readonly Asked[];
  readonly idOf: (request: Asked) => string;
  readonly shown: Asked;
  readonly index: number;
  /** Rises whenever another request comes to the front by itself, under the user's hands. */
  readonly changes: number;
}

/** There is at least one request. */
export function firstRequest<Asked>(
  requests: readonly Asked[],
  idOf: (request: Asked) => string,
): FrontRequest<Asked> {
  return { requests, idOf, shown: requests[0]!, index: 0, changes: 0 };
}

/** After requests have come or gone. One that is held stays in front as long as it is there. */
export function followRequests<Asked>(
  item: FrontRequest<Asked>,
  requests: readonly Asked[],
  isHeld: boolean,
): FrontRequest<Asked> {
  const { idOf } = item;
  const known = new Set(item.requests.map(idOf));
  const newest = isHeld ? undefined : requests.findLast((request) => !known.has(idOf(request)));
  const frontId = idOf(newest ?? item.shown);
  const held = requests.findIndex((request) => idOf(request) === frontId);
  const index = held === -1 ? Math.min(item.index, requests.length - 1) : held;
  const shown = requests[index]!;
  const isSame = idOf(shown) === idOf(item.shown);
  return { ...item, requests, shown, index, changes: isSame ? item.changes : item.changes + 1 };
}

/** Whether the user has turned to the answers of the request that a session's dock shows. */
export function isInHand(dock: 'requestDock' | 'localAccess', sessionId: string): boolean {
  const mark = PAGE_MARKS[dock];
  const around = document.activeElement?.closest('.ask-bd')?.closest(`[${mark}]`);
  return around?.getAttribute(mark) === sessionId;
}

/** The user turns to a request. */
export function showRequest<Asked>(item: FrontRequest<Asked>, index: number): FrontRequest<Asked> {
  const shown = item.requests[index];
  return shown ? { ...item, index, shown } : item;
}
