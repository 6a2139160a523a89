import type { MessageDelivery } from '@qd/contracts/messages.ts';
import { detectOs } from '#app/shortcuts/index.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { DeliveryChoice } from './composerMessage.ts';
import { composerTexts as texts } from './composerTexts.ts';

/** What happens to a message that is sent now: by Enter, or by the keys for the other way. */
export function deliveryOf(
  { value, steerSupported }: DeliveryChoice,
  isOtherWay: boolean,
): MessageDelivery {
  if (!steerSupported) return 'queue';
  return isOtherWay ? otherDelivery(value) : value;
}

function otherDelivery(delivery: MessageDelivery): MessageDelivery {
  return delivery === 'queue' ? 'steer' : 'queue';
}

/** Whether there is no room for a message. One that steers needs none. */
export function isRefused(
  delivery: DeliveryChoice | undefined,
  way: MessageDelivery | undefined,
  isQueueFull: boolean,
): boolean {
  return delivery ? way === 'queue' && delivery.queueFull : isQueueFull;
}

/** What the send button does, and what the keys do, while a turn runs. */
export function sendTitle(delivery: DeliveryChoice, t: Translate): string {
  const mod = detectOs() === 'mac' ? '⌘' : 'Ctrl';
  if (!delivery.steerSupported) {
    return t(texts.sendQueued, { mod, why: delivery.steerReason || t(texts.cannotSteer) });
  }
  const cur = t(texts[delivery.value]);
  return t(texts.sendSteerable, { mod, cur, other: t(texts[otherDelivery(delivery.value)]) });
}
