import type { ApprovalPayload } from '@qd/contracts/approval.ts';

/**
 * Which of a dock's requests is in front. A new one takes the front at once. When the one in front
 * goes, the next takes its place.
 */
export interface DockItem {
  readonly requests: readonly ApprovalPayload[];
  readonly shown: ApprovalPayload;
  readonly index: number;
  /** Rises whenever another request comes to the front by itself, under the user's hands. */
  readonly changes: number;
}

/** There is at least one request. */
export function firstItem(requests: readonly ApprovalPayload[]): DockItem {
  return { requests, shown: requests[0]!, index: 0, changes: 0 };
}

/** After requests have come or gone. */
export function followRequests(item: DockItem, requests: readonly ApprovalPayload[]): DockItem {
  const newest = requests.findLast(({ approval_id }) => indexOf(item.requests, approval_id) === -1);
  const held = indexOf(requests, (newest ?? item.shown).approval_id);
  const index = held === -1 ? Math.min(item.index, requests.length - 1) : held;
  const shown = requests[index]!;
  const isSame = shown.approval_id === item.shown.approval_id;
  return { requests, shown, index, changes: isSame ? item.changes : item.changes + 1 };
}

/** The user turns to a request. */
export function showItem(item: DockItem, index: number): DockItem {
  const shown = item.requests[index];
  return shown ? { ...item, index, shown } : item;
}

/** -1 when it isn't there. */
export function indexOf(requests: readonly ApprovalPayload[], approvalId: string): number {
  return requests.findIndex(({ approval_id }) => approval_id === approvalId);
}
