import type { Notification } from '@qd/contracts/notification.ts';

/**
 * Of some requests the service tells twice, since older clients know one of the two kinds alone. For
 * the second of such a pair, this finds what was said of the first.
 */
export function createTwinFinder<Value>() {
  const waiting = new Map<string, { kind: string; value: Value }>();
  return (notification: Notification, value: Value): Value | undefined => {
    const key = twinKey(notification);
    if (key === undefined) return undefined;
    const { kind } = notification;
    const other = waiting.get(key);
    if (other && other.kind !== kind) {
      waiting.delete(key);
      return other.value;
    }
    waiting.set(key, { kind, value });
    return undefined;
  };
}

function twinKey({ kind, ref, title, summary = '' }: Notification): string | undefined {
  const mayPair = kind === 'approval' || kind === 'takeover_required';
  return mayPair && ref && title?.trim() ? [ref, title, summary].join('|') : undefined;
}
