import type { Session } from '@qd/contracts/session.ts';

/** The chat before or after the open one. The ends of the list meet, and without an open one it begins there. */
export function neighbourChat(
  order: readonly Session[],
  current: Session | undefined,
  step: 1 | -1,
): Session | undefined {
  const index = indexOf(order, current);
  if (index === -1) return order.at(step === 1 ? 0 : -1);
  return order.at((index + step) % order.length);
}

/** The next chat after the open one that can't go on without the user. The open one comes last. */
export function nextChatInNeed(
  order: readonly Session[],
  current: Session | undefined,
): Session | undefined {
  const next = indexOf(order, current) + 1;
  return [...order.slice(next), ...order.slice(0, next)].find(
    ({ state }) => state === 'waiting' || state === 'paused',
  );
}

function indexOf(order: readonly Session[], current: Session | undefined): number {
  return order.findIndex(({ session_id }) => session_id === current?.session_id);
}
