import { RequestNote, requestTexts } from '#app/requests/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import {
  focusAccessDock,
  useAccessQueue,
  useSessionRequests,
  type SessionAccessProps,
} from './AccessRequestDock.tsx';
import { resultTexts } from './accessTexts.ts';

/** At the end of a session's timeline: what waits for the user, and what has no place further up. */
export function AccessRequestNotes({ sessionId, queue }: SessionAccessProps) {
  const t = useT();
  const state = useAccessQueue(queue);
  const requests = useSessionRequests(state, sessionId);
  const records = state.history.get(sessionId) ?? [];

  return (
    <>
      {records
        .filter(({ afterSeq }) => afterSeq === undefined)
        .map(({ id, result }) => (
          <EndNote key={id} text={t(resultTexts[result])} />
        ))}
      {requests.map(({ id }) => (
        <RequestNote
          key={id}
          title={t(requestTexts.accessRequest)}
          onRespond={() => focusAccessDock(queue, sessionId)}
        />
      ))}
    </>
  );
}

function EndNote({ text }: { text: string }) {
  const t = useT();
  return (
    <div className="note" role="note" aria-label={t(requestTexts.accessRequest)}>
      <Icon name="info" size={13} />
      {text}
    </div>
  );
}
