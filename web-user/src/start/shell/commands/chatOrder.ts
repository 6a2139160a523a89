import type { Session } from '@qd/contracts/session.ts';
import { needsUser } from '#app/sessions/index.ts';

/** The chat before or after the open one. The ends of the list meet, and without an open one it begins there. */
export function neighbourChat(
  order: readonly Session[],
  openId: string | undefined,
  step: 1 | -1,
): Session | undefined {
  const index = indexOf(order, openId);
  if (index === -1) return order.at(step === 1 ? 0 : -1);
  return order.at((index + step) % order.length);
}

/** The next chat after the open one that can't go on without the user. The open one comes last. */
export function nextChatInNeed(
  order: readonly Session[],
  openId: string | undefined,
): Session | undefined {
  const next = indexOf(order, openId) + 1;
  return [...order.slice(next), ...order.slice(0, next)].find(needsUser);
}

function indexOf(order: readonly Session[], openId: string | undefined): number {
  return order.findIndex(({ session_id }) => session_id === openId);
}
