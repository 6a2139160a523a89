import { LOST_FILES_MSG, type HeldThread } from '#app/heldThreads.ts';
import { useT } from '#kit/text/useT.ts';
import { LoadingIndicator } from '#kit/ui/index.ts';
import { newTaskPageTexts as texts } from '../newTaskPageTexts.ts';
import { Note, PlanGateCard } from '../../timeline/index.ts';
import { LocalMessage, LocalMessages } from './LocalMessage.tsx';

export interface HeldMessagesProps {
  thread: HeldThread;
  /** The plan is paid, and its server on the way. */
  isServerComing?: boolean;
  onUpgrade: () => void;
}

/** A chat that waits for a paid plan, which its last answer offers. */
export function HeldMessages({ thread, isServerComing = false, onUpgrade }: HeldMessagesProps) {
  const { msgs, lostFiles } = thread;
  const t = useT();
  return (
    <LocalMessages>
      {msgs.map((message, index) => {
        const isLast = index === msgs.length - 1;
        return (
          <div key={message.clientMsgId}>
            <LocalMessage message={message} />
            {!isServerComing && (
              <PlanGateCard
                clientMsgId={message.clientMsgId}
                at={message.at}
                card={isLast}
                done={false}
                onUpgrade={onUpgrade}
              />
            )}
          </div>
        );
      })}
      {isServerComing && <LoadingIndicator className="nt-coming" label={t(texts.heldForServer)} />}
      {lostFiles && (
        <Note icon="attach" look="warning">
          {t(LOST_FILES_MSG)}
        </Note>
      )}
    </LocalMessages>
  );
}
