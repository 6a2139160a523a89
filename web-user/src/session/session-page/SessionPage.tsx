import type { Session, SessionState } from '@qd/contracts/session.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useLocation, useNavigate, useParams } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { NoticeRegion } from '#app/notices/index.ts';
import {
  isSessionBusy,
  isSessionLive,
  readOnlyReasonText,
  sessionViewTexts as texts,
  useSessionTitle,
} from '#app/sessions/index.ts';
import {
  dropHandoffDraft,
  getHandoffDraft,
  PageHeader,
  takeFirstMessage,
  useShowToast,
} from '#app/shell/index.ts';
import { SessionSlot } from '#app/slots/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import { useAgentCapabilities } from '#models/agent-capabilities/index.ts';
import { AutoFallbackNotice, PausedSourceNotice } from '#models/model-choice/index.ts';
import { ApprovalAsksMarker, approvalRowRenderers } from '../approvals/index.ts';
import { MessageAttachments, useComposerAnnotations } from '../attachments/index.ts';
import { ChatMapHost, JumpDock } from '../chat-map/index.ts';
import { ComposerHost, useSlashCommandSource } from '../composer/index.ts';
import { PermissionPicker, useSessionPermission } from '../permissions/index.ts';
import { QueuedTray } from '../queue/index.ts';
import type { SessionPane } from '../split/index.ts';
import { SubagentRowEnvProvider, subagentRowRenderers } from '../subagents/index.ts';
import { Timeline, type TimelineHandle, type UserEnv } from '../timeline/index.ts';
import { useSessionConversation } from '../useSessionConversation.ts';
import { useSessionPaneCommands } from './commands/useSessionPaneCommands.ts';
import {
  SessionHeader,
  SessionPaneHeader,
  spawnedParentId,
  useParentSessionTitle,
} from './header/index.ts';
import { SessionModelPicker, useModelControls } from './model/index.ts';
import './sessionPage.css';
import {
  ComposerStatusStrip,
  SessionStatusBanners,
  StateNote,
  useBannerNotice,
  useControlledHere,
  useJumpToSeq,
  useRealtimeNotice,
  useWakingServer,
} from './status/index.ts';
import { publishDockHeight } from './publishDockHeight.ts';
import { useSessionAttachments } from './useSessionAttachments.ts';
import { useSessionForks } from './useSessionForks.ts';
import { useSessionQueue } from './useSessionQueue.ts';

export interface SessionPageProps {
  sessionId: string;
  /** Given by the split view. */
  pane?: SessionPane;
}

/** A chat, live, and the place to write in it. In a pane that isn't in use, only the chat. */
export function SessionPage({ sessionId, pane }: SessionPageProps) {
  const t = useT();
  const { stores } = useAppServices();
  const showToast = useShowToast();
  const titleOf = useSessionTitle();
  const isMirror = pane?.active === false;
  const conversation = useSessionConversation(sessionId);
  const { session, loadError, send, retry, stop, stopping } = conversation;
  const controls = useModelControls(session, conversation.reloadSession);
  const { messageOptions } = controls;
  const { tray, delivery, queueFull, deliver } = useSessionQueue(
    sessionId,
    conversation,
    messageOptions,
  );
  const isControlledHere = useControlledHere(session) && session?.state === 'remote';
  const permission = useSessionPermission(session, conversation.reloadSession);
  useFirstMessage(sessionId, !isMirror, send);
  useGone(isMirror ? pane : undefined, session, loadError);
  useBannerNotice(sessionId, conversation.banner);
  useRealtimeNotice(sessionId, conversation.conn);
  useWakingServer(session?.state);

  const timeline = useRef<TimelineHandle>(null);
  const [scrollElement, setScrollElement] = useState<HTMLElement | null>(null);
  const [renaming, setRenaming] = useState(false);
  useJumpToSeq({
    sessionId,
    timeline,
    isEnabled: useParams().sessionId === sessionId,
    lastSeq: session?.last_seq,
    isHistoryReady: conversation.historyReady,
  });
  const { workspace } = useWorkspace();
  const { supports_fork } = useAgentCapabilities(workspace.workspace_id, session?.harness);
  const forks = useSessionForks(session, supports_fork && !isMirror);
  const forkParentTitle = useParentSessionTitle(forkParentId(session)) ?? undefined;
  useSessionPaneCommands({
    off: session === undefined || isMirror,
    rows: () => selectRows(sessionId)(stores.rows.getState()),
    timeline,
    showToast,
    canEdit: false,
    running: session !== undefined && isRunning(session.state),
    stop: () => void stop(),
    forkLast: forks.forkLast,
    parentId: session && spawnedParentId(session),
  });

  const [handoff] = useState(() => getHandoffDraft(sessionId));
  const user = useMemo(
    (): UserEnv => ({
      retry: (clientMsgId) => void retry(clientMsgId, messageOptions),
      renderAttachments: ({ attachments = [] }) => (
        <MessageAttachments sessionId={sessionId} attachments={attachments} />
      ),
    }),
    [sessionId, retry, messageOptions],
  );

  return (
    <div className="page-main">
      {!session ? (
        <PageHeader
          inline={pane !== undefined}
          actions={
            pane && <IconButton icon="close" label={t(texts.closePane)} onClick={pane.onClose} />
          }
        />
      ) : isMirror ? (
        <SessionPaneHeader title={titleOf(session)} state={session.state} onClose={pane.onClose} />
      ) : (
        <SessionHeader
          session={session}
          pane={pane}
          renaming={renaming}
          setRenaming={setRenaming}
          onRenamed={() => void conversation.reloadSession()}
        />
      )}
      {session && (
        <SessionStatusBanners session={session} isHistoryLoading={!conversation.historyReady} />
      )}
      <SubagentRowEnvProvider value={useMemo(() => ({ sessionId }), [sessionId])}>
        <Timeline
          ref={timeline}
          onReady={setScrollElement}
          sessionId={sessionId}
          renderers={useMemo(
            () => ({ ...subagentRowRenderers, ...approvalRowRenderers(sessionId) }),
            [sessionId],
          )}
          user={user}
          answer={useMemo(() => ({ fork: forks.entry }), [forks.entry])}
          notes={useMemo(() => ({ forkParentTitle }), [forkParentTitle])}
          notice={session && <StateNote session={session} />}
          inert={isMirror}
          markRead={!isMirror}
        />
      </SubagentRowEnvProvider>
      {session && !pane && (
        <ChatMapHost
          session={session}
          conv={conversation.conv}
          timeline={timeline}
          scrollElement={scrollElement}
        />
      )}
      {isMirror && (
        <div className="dock">
          <div className="pg-cp">{t(texts.placeholder)}</div>
        </div>
      )}
      {/* It stays while another pane is in use, with all that waits to be sent. */}
      <div ref={pane ? undefined : publishDockHeight} className="dock" hidden={isMirror}>
        <JumpDock
          timeline={timeline}
          scrollElement={scrollElement}
          busy={session?.state === 'running' || session?.state === 'starting'}
        />
        <NoticeRegion scope={sessionId} />
        {session && <ComposerStatusStrip session={session} />}
        <QueuedTray {...tray} />
        {!isMirror && <ApprovalAsksMarker sessionId={sessionId} />}
        {session && !isMirror && <SessionSlot name="composer.intervention" session={session} />}
        {session && <AutoFallbackNotice session={session} />}
        {session && (
          <PausedSourceNotice session={session} isShown={!isMirror} onSwitch={controls.resumeOn} />
        )}
        <ComposerHost
          sessionId={sessionId}
          placeholder={t(texts.placeholder)}
          disabled={session && !isSessionLive(session.state) && !isControlledHere}
          disabledReason={session && t(readOnlyReasonText(session, texts.placeholder))}
          canStop={session && isSessionBusy(session.state)}
          stopping={stopping}
          onStop={stop}
          attachments={useSessionAttachments(sessionId, session)}
          annotations={useComposerAnnotations(sessionId)}
          initialText={handoff?.text}
          handoff={handoff}
          onHandoffUsed={() => dropHandoffDraft(sessionId)}
          slash={useSlashCommandSource({ session_id: sessionId })}
          delivery={delivery}
          left={permission && <PermissionPicker {...permission} />}
          right={session && <SessionModelPicker session={session} controls={controls} />}
          queueFull={queueFull}
          // A failure shows on the message, from where it can be sent again.
          onSend={(message) => void deliver(message)}
        />
      </div>
    </div>
  );
}

function isRunning(state: SessionState): boolean {
  return state === 'queued' || state === 'starting' || state === 'running';
}

/** The chat that the user forked this one from. */
function forkParentId(session: Session | undefined): string | undefined {
  const isFork = session?.fork_point_seq !== undefined && !session.spawned;
  return isFork ? session.parent_session_id : undefined;
}

/** Tells the pane when its session can't be shown any more. The pane in use says so itself. */
function useGone(
  pane: SessionPane | undefined,
  session: Session | undefined,
  loadError: unknown,
): void {
  const isPutAway = session?.state === 'archived' || session?.state === 'deleted';
  const isGone = isPutAway || isApiErrorCode(loadError, 'NOT_FOUND');
  const onGone = isGone ? pane?.onGone : undefined;
  useEffect(() => onGone?.(), [onGone]);
}

/**
 * Sends what the user wrote on the page that created the session, once. At once, too: whoever goes on to
 * another chat before this one has loaded must not lose the message.
 */
function useFirstMessage(
  sessionId: string,
  isInUse: boolean,
  send: ReturnType<typeof useSessionConversation>['send'],
): void {
  const { pathname, state } = useLocation();
  const isOpen = useParams().sessionId === sessionId;
  const navigate = useNavigate();
  const hasTaken = useRef(false);
  const token = (state as { firstToken?: string } | null)?.firstToken;

  useEffect(() => {
    if (!isOpen || !isInUse || !token || hasTaken.current) return;
    hasTaken.current = true;
    const message = takeFirstMessage(token, sessionId);
    // A reload, or the way back through the history, must not find the token again.
    void navigate(pathname, { replace: true });
    if (!message) return;
    const { text, attachments, clientMsgId, sentAt: startedAt } = message;
    void send(text, attachments, { clientMsgId, startedAt });
  }, [isOpen, isInUse, token, sessionId, pathname, navigate, send]);
}
