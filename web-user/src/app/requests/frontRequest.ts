/**
 * Which of several requests is in front. A new one takes the front at once. When the one in front
 * goes, the next takes its place.
 */
export interface FrontRequest<Request> {
  readonly requests: readonly Request[];
  readonly idOf: (request: Request) => string;
  readonly shown: Request;
  readonly index: number;
  /** Rises whenever another request comes to the front by itself, under the user's hands. */
  readonly changes: number;
}

/** There is at least one request. */
export function firstRequest<Request>(
  requests: readonly Request[],
  idOf: (request: Request) => string,
): FrontRequest<Request> {
  return { requests, idOf, shown: requests[0]!, index: 0, changes: 0 };
}

/** After requests have come or gone. */
export function followRequests<Request>(
  item: FrontRequest<Request>,
  requests: readonly Request[],
): FrontRequest<Request> {
  const { idOf } = item;
  const known = new Set(item.requests.map(idOf));
  const newest = requests.findLast((request) => !known.has(idOf(request)));
  const frontId = idOf(newest ?? item.shown);
  const held = requests.findIndex((request) => idOf(request) === frontId);
  const index = held === -1 ? Math.min(item.index, requests.length - 1) : held;
  const shown = requests[index]!;
  const isSame = idOf(shown) === idOf(item.shown);
  return { ...item, requests, shown, index, changes: isSame ? item.changes : item.changes + 1 };
}

/** The user turns to a request. */
export function showRequest<Request>(
  item: FrontRequest<Request>,
  index: number,
): FrontRequest<Request> {
  const shown = item.requests[index];
  return shown ? { ...item, index, shown } : item;
}
