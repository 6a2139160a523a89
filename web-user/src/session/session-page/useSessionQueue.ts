import type { MessageOptions } from '@qd/contracts/messages.ts';
import { isSessionBusy, sessionViewTexts } from '#app/sessions/index.ts';
import { useShowToast } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { translate } from '#kit/text/language.ts';
import { MAX_QUEUED, type ComposerMessage, type DeliveryChoice } from '../composer/index.ts';
import {
  resolveDelivery,
  useDefaultDelivery,
  useInFlightCount,
  useQueueActions,
  useQueuedMessages,
  useQueueDrain,
  useSteerSupport,
  type QueuedTrayProps,
} from '../queue/index.ts';
import type { SessionConversation } from '../useSessionConversation.ts';

/** What becomes of messages while a turn runs: they wait in the tray, or go into the turn. */
export function useSessionQueue(
  sessionId: string,
  conversation: SessionConversation,
  messageOptions?: MessageOptions,
) {
  const { session, conv, append, stopDrains } = conversation;
  const showToast = useShowToast();
  const { workspace } = useWorkspace();
  const queue = useQueuedMessages(sessionId);
  const { count, track } = useInFlightCount(sessionId);
  const steer = useSteerSupport(workspace.workspace_id, session?.harness, session?.state);
  const [defaultDelivery, onDefaultDelivery] = useDefaultDelivery();
  const { wanted, actual } = resolveDelivery({
    defaultDelivery,
    steerSupported: steer.supported,
    persisted: conv.persisted,
  });
  const actions = useQueueActions({
    sessionId,
    session,
    queue,
    steerSupported: steer.supported,
    sideChat: false,
    defaultDelivery,
    onDefaultDelivery,
    showToast,
  });
  useQueueDrain(stopDrains, queue.items, queue.resumeAll, showToast);

  const isBusy = session !== undefined && isSessionBusy(session.state);
  const queueFull = queue.items.length + count >= MAX_QUEUED;

  /** Never rejects. A failure shows on the message. */
  async function deliver({ text, attachments = [], delivery }: ComposerMessage): Promise<void> {
    const asked = isBusy ? (delivery ?? actual) : undefined;
    const post = () => append(text, attachments, asked, messageOptions);
    const sent = await (asked === 'steer' ? post() : track(post));
    if (!sent.ok) return;
    if (sent.queued) queue.add({ clientMsgId: sent.clientMsgId, text, attachments });

    const happened = sent.delivery ?? (sent.queued ? 'queue' : undefined);
    if (!asked || !happened || happened === asked) return;
    const { steerFellBack, queuedToSteer } = sessionViewTexts;
    showToast(translate(happened === 'queue' ? steerFellBack : queuedToSteer));
  }

  const tray: QueuedTrayProps = {
    ...actions,
    items: queue.items,
    onUpdate: queue.update,
    onWithdraw: queue.withdraw,
    onResume: queue.resume,
    onResumeAll: queue.resumeAll,
    onNotice: showToast,
  };
  const delivery: DeliveryChoice | undefined = isBusy
    ? {
        value: wanted,
        steerSupported: steer.supported,
        steerReason: steer.unsupportedReason,
        queueFull,
      }
    : undefined;
  return { tray, delivery, queueFull, deliver };
}
