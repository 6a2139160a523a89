import type { QueuedMessage } from '@qd/contracts/events.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';

/**
 * What is known of the messages that wait in a session.
 *
 *   shown = told + own − gone, in the order that the user wants
 */
export interface KnownQueue {
  /** As the service has told last. */
  readonly told: readonly QueuedMessage[];
  /** Queued from here. Nothing that the service has told names them yet, and its older news never will. */
  readonly own: readonly QueuedMessage[];
  /** What has left the queue never comes back, whatever older news say. */
  readonly gone: ReadonlySet<string>;
  /** Until the service has it or refuses it. */
  readonly order: readonly string[];
}

export const EMPTY_QUEUE: KnownQueue = { told: [], own: [], gone: new Set(), order: [] };

export function shownQueue({ told, own, gone, order }: KnownQueue): readonly QueuedMessage[] {
  return inOrder([...told, ...own], order)
    .filter(({ clientMsgId }) => !gone.has(clientMsgId))
    .map((item, index) => (item.position === index + 1 ? item : { ...item, position: index + 1 }));
}

/** After what the service has told by itself, as it tells one after the other. */
export function withNews(known: KnownQueue, told: readonly QueuedMessage[] = []): KnownQueue {
  return { ...known, told, own: without(known.own, idsOf(told)) };
}

/**
 * After the answer to a question. `asked` is what was known when it was asked. Nothing when the service
 * has told something else meanwhile: only another answer can say what is newer.
 */
export function withAnswer(
  known: KnownQueue,
  asked: KnownQueue,
  answered: readonly QueuedMessage[],
): KnownQueue | undefined {
  if (known.told !== asked.told && !deepEqual(known.told, answered)) return undefined;
  // What was queued before is named, or has left.
  return withNews({ ...known, own: without(known.own, idsOf(asked.own)) }, answered);
}

/** After the answer to a change of one message; nothing, as above. */
export function withChanged(
  known: KnownQueue,
  asked: KnownQueue,
  changed: QueuedMessage,
): KnownQueue | undefined {
  const change = (items: readonly QueuedMessage[]) =>
    items.map((item) =>
      item.clientMsgId === changed.clientMsgId ? { ...item, ...changed } : item,
    );
  const told = change(known.told);
  if (deepEqual(told, known.told)) return { ...known, own: change(known.own) };
  return known.told === asked.told ? { ...known, told } : undefined;
}

export function withOwn(known: KnownQueue, message: QueuedMessage): KnownQueue {
  const isKnown = idsOf([...known.told, ...known.own]).has(message.clientMsgId);
  return isKnown ? known : { ...known, own: [...known.own, message] };
}

export function withoutGone(known: KnownQueue, ids: readonly string[]): KnownQueue {
  return ids.length > 0 ? { ...known, gone: new Set([...known.gone, ...ids]) } : known;
}

/** What the order doesn't name goes last, as it is. */
function inOrder(
  items: readonly QueuedMessage[],
  order: readonly string[],
): readonly QueuedMessage[] {
  if (order.length === 0) return items;
  const places = new Map(order.map((id, index) => [id, index]));
  const placeOf = ({ clientMsgId }: QueuedMessage) => places.get(clientMsgId) ?? places.size;
  return items.toSorted((a, b) => placeOf(a) - placeOf(b));
}

const idsOf = (items: readonly QueuedMessage[]): ReadonlySet<string> =>
  new Set(items.map(({ clientMsgId }) => clientMsgId));

const without = (items: readonly QueuedMessage[], ids: ReadonlySet<string>) =>
  items.filter(({ clientMsgId }) => !ids.has(clientMsgId));
