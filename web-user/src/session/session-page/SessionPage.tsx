import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { NoticeRegion } from '#app/notices/index.ts';
import {
  isSessionBusy,
  isSessionLive,
  readOnlyReasonText,
  useSessionTitle,
} from '#app/sessions/index.ts';
import {
  dropHandoffDraft,
  getHandoffDraft,
  PageHeader,
  takeFirstMessage,
} from '#app/shell/index.ts';
import { pageMark } from '#app/shortcuts/index.ts';
import { SessionSlot } from '#app/slots/index.ts';
import { useT } from '#kit/text/useT.ts';
import { ApprovalAsksMarker } from '../approvals/index.ts';
import { MessageAttachments, useComposerAnnotations } from '../attachments/index.ts';
import { ComposerHost, useSlashCommandSource } from '../composer/index.ts';
import { PermissionPicker, useSessionPermission } from '../permissions/index.ts';
import { QueuedTray } from '../queue/index.ts';
import { SubagentRowEnvProvider, subagentRowRenderers } from '../subagents/index.ts';
import { Timeline, type UserEnv } from '../timeline/index.ts';
import { useSessionConversation } from '../useSessionConversation.ts';
import './sessionPage.css';
import { useSessionAttachments } from './useSessionAttachments.ts';
import { useSessionQueue } from './useSessionQueue.ts';

const followUp: TextPair = { zh: '继续补充要求', en: 'Ask for follow-up changes' };

/** A chat, live, and the place to write in it. */
export function SessionPage({ sessionId }: { sessionId: string }) {
  const t = useT();
  const titleOf = useSessionTitle();
  const conversation = useSessionConversation(sessionId);
  const { session, send, retry, stop, stopping } = conversation;
  const { tray, delivery, queueFull, deliver } = useSessionQueue(sessionId, conversation);
  const permission = useSessionPermission(session, conversation.reloadSession);
  useFirstMessage(sessionId, session !== undefined, send);

  const [handoff] = useState(() => getHandoffDraft(sessionId));
  const user = useMemo(
    (): UserEnv => ({
      retry: (clientMsgId) => void retry(clientMsgId),
      renderAttachments: ({ attachments = [] }) => (
        <MessageAttachments sessionId={sessionId} attachments={attachments} />
      ),
    }),
    [sessionId, retry],
  );

  return (
    <div className="page-main" {...pageMark('pane', sessionId)} {...pageMark('activePane')}>
      <PageHeader>{session && titleOf(session)}</PageHeader>
      <SubagentRowEnvProvider value={useMemo(() => ({ sessionId }), [sessionId])}>
        <Timeline sessionId={sessionId} renderers={subagentRowRenderers} user={user} />
      </SubagentRowEnvProvider>
      <div className="dock">
        <NoticeRegion scope={sessionId} />
        <QueuedTray {...tray} />
        <ApprovalAsksMarker sessionId={sessionId} />
        {session && <SessionSlot name="composer.intervention" session={session} />}
        <ComposerHost
          sessionId={sessionId}
          placeholder={t(followUp)}
          disabled={session && !isSessionLive(session.state)}
          disabledReason={session && t(readOnlyReasonText(session, followUp))}
          canStop={session && isSessionBusy(session.state)}
          stopping={stopping}
          onStop={stop}
          attachments={useSessionAttachments(session)}
          annotations={useComposerAnnotations(sessionId)}
          initialText={handoff?.text}
          handoff={handoff}
          onHandoffUsed={() => dropHandoffDraft(sessionId)}
          slash={useSlashCommandSource({ session_id: sessionId })}
          delivery={delivery}
          left={permission && <PermissionPicker {...permission} />}
          queueFull={queueFull}
          // A failure shows on the message, from where it can be sent again.
          onSend={(message) => void deliver(message)}
        />
      </div>
    </div>
  );
}

/** Sends what the user wrote on the page that created the session, once. */
function useFirstMessage(
  sessionId: string,
  isLoaded: boolean,
  send: ReturnType<typeof useSessionConversation>['send'],
): void {
  const { pathname, state } = useLocation();
  const navigate = useNavigate();
  const hasTaken = useRef(false);
  const token = (state as { firstToken?: string } | null)?.firstToken;

  useEffect(() => {
    if (!isLoaded || !token || hasTaken.current) return;
    hasTaken.current = true;
    const message = takeFirstMessage(token, sessionId);
    // A reload, or the way back through the history, must not find the token again.
    void navigate(pathname, { replace: true });
    if (!message) return;
    const { text, attachments, clientMsgId, sentAt: startedAt } = message;
    void send(text, attachments, { clientMsgId, startedAt });
  }, [isLoaded, token, sessionId, pathname, navigate, send]);
}
