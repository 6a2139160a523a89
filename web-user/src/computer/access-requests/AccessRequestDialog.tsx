import { useLayoutEffect, useMemo, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { WholeRequest, RequestHead, requestTexts } from '#app/requests/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Dialog, useAnnouncement } from '#kit/ui/index.ts';
import { AccessButtons, AccessQuestion } from './AccessQuestion.tsx';
import { dialogRequests, type AccessRequest } from './accessState.ts';
import { useAccessQueue } from './AccessRequestDock.tsx';
import { accessTexts as texts } from './accessTexts.ts';
import type { AccessQueue } from './createAccessQueue.ts';
import { useFrontRequest } from './useFrontRequest.ts';
import './accessRequests.css';

/** Asks wherever the user is, for sessions whose page isn't open. */
export function FloatingAccess({ queue }: { queue: AccessQueue }) {
  const state = useAccessQueue(queue);
  const { list, served, later, hosts, history } = state;
  const t = useT();
  const hasExpired = [...history.values()].some((records) => records.at(-1)?.result === 'expired');
  useAnnouncement(hasExpired && t(requestTexts.sensExpired));
  const requests = useMemo(
    () => dialogRequests({ list, served, later, hosts }),
    [list, served, later, hosts],
  );
  return requests.length > 0 && <AccessRequestDialog queue={queue} requests={requests} />;
}

interface AccessRequestDialogProps {
  queue: AccessQueue;
  requests: readonly AccessRequest[];
}

function AccessRequestDialog({ queue, requests }: AccessRequestDialogProps) {
  const t = useT();
  const front = useFrontRequest(queue, requests);
  const { id, sessionId } = front.item.shown;
  const { sessions } = useAppServices().stores;
  const name = useStore(sessions, ({ byId }) => byId.get(sessionId)?.title?.trim());

  const deny = useRef<HTMLButtonElement>(null);
  const title = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    // The buttons of the last request have taken the focus with them.
    if (document.activeElement?.matches('body, dialog')) title.current?.focus();
  }, [id]);

  return (
    <WholeRequest title={t(requestTexts.accessRequest)} changes={front.item.changes}>
      <Dialog
        title={t(requestTexts.accessRequest)}
        className="access"
        width={520}
        closable
        byItself
        initialFocus={deny}
        onClose={() => queue.later(requests.map((request) => request.id))}
        footer={
          <div key={id} className="ask-ft">
            <AccessButtons front={front} denyRef={deny} />
          </div>
        }
      >
        <RequestHead
          key={front.item.changes}
          icon="shield"
          title={name ? t(texts.quoted, { name }) : t(texts.thisTask)}
          titleRef={title}
          item={front.item}
          isBusy={front.sending !== undefined}
          onTurn={front.onTurn}
        />
        <div key={id} className="ask-bd">
          <AccessQuestion front={front} help={texts.helpDialog} />
        </div>
      </Dialog>
    </WholeRequest>
  );
}
