import type { Session } from '@qd/contracts/session.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { selectOutbox } from '@qd/core/realtime/outboxItems.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useParams } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import {
  isCloudSessionLive,
  isSessionLive,
  readOnlyReasonText,
  sessionStateText,
  sessionViewTexts as texts,
} from '#app/sessions/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner } from '#kit/ui/index.ts';
import { useAgentCapabilities } from '#models/agent-capabilities/index.ts';
import { PreviewOpenProvider } from '#panel/preview-links/index.ts';
import { ChatMapHost } from '../chat-map/index.ts';
import type { SessionPane } from '../split/index.ts';
import { TaskSummary, TaskSummaryButton } from '../task-summary/index.ts';
import type { TimelineHandle } from '../timeline/index.ts';
import { useSessionConversation } from '../useSessionConversation.ts';
import { usePageCommands } from './commands/usePageCommands.ts';
import { SessionPageHeader } from './header/index.ts';
import { useModelControls } from './model/index.ts';
import { useAskAgent } from './sending/useAskAgent.ts';
import { useSending } from './sending/useSending.ts';
import { SessionDock } from './SessionDock.tsx';
import './sessionPage.css';
import { SessionSides } from './sides/SessionSides.tsx';
import { usePreviewOpener } from './sides/usePreviewOpener.ts';
import { useSides } from './sides/useSides.ts';
import {
  SessionStatusBanners,
  useBannerNotice,
  useControlledHere,
  useJumpToSeq,
  useRealtimeNotice,
  useWakingServer,
} from './status/index.ts';
import { ForkParentTitle } from './transcript/ForkParentTitle.tsx';
import { SessionTranscript } from './transcript/SessionTranscript.tsx';
import { useLastTurnFiles } from './transcript/useLastTurnFiles.ts';
import { useTranscriptExport } from './transcript/useTranscriptExport.ts';
import { useTranscriptNotes } from './transcript/useTranscriptNotes.ts';
import { Opening } from './Opening.tsx';
import { useOpening } from './useOpening.ts';
import { useSessionForks } from './useSessionForks.ts';
import { useSessionLists } from './useSessionLists.ts';

export interface SessionPageProps {
  sessionId: string;
  /** Given by the split view. */
  pane?: SessionPane;
}

/**
 * A chat, live, and the place to write in it. In a pane that isn't in use, only the chat. The page
 * itself isn't drawn for what the agent writes: the parts that show it follow it by themselves.
 */
export function SessionPage({ sessionId, pane }: SessionPageProps) {
  const t = useT();
  const isPane = pane !== undefined;
  const isMirror = pane?.active === false;
  const hostRef = useRef<HTMLDivElement>(null);
  const menuButton = useRef<HTMLButtonElement>(null);
  const timeline = useRef<TimelineHandle>(null);
  const [scrollElement, setScrollElement] = useState<HTMLElement | null>(null);

  const conversation = useSessionConversation(sessionId);
  const { session, loadError, reloadSession, send, historyReady, turnEnds } = conversation;
  const { projects } = useShellActions();
  const project = projects.data?.find(({ project_id }) => project_id === session?.project_id);
  const { workspace } = useWorkspace();
  const caps = useAgentCapabilities(workspace.workspace_id, session?.harness, {
    sessionState: session?.state,
  });
  const disabledReason = useDisabledReason(session);

  const sides = useSides({
    sessionId,
    isPane,
    menuButton,
    isStandalone: session?.standalone === true,
  });
  const previewOpener = usePreviewOpener(session, sides.showPreview);
  const sideChatOk =
    caps.supports_side_chat && session?.control_side !== 'local' && session?.origin !== 'assistant';
  const controls = useModelControls(session, reloadSession);
  const { messageOptions } = controls;
  const sending = useSending({
    sessionId,
    conversation,
    messageOptions,
    sideChat: sideChatOk,
    scrollToEnd: useCallback(() => timeline.current?.scrollToEnd(), []),
  });
  const ask = useAskAgent(sending, disabledReason);
  useOpening({ sessionId, isInUse: !isMirror, send, showQueued: sending.showQueued });

  const canEdit =
    !isMirror && session !== undefined && caps.supports_rewind && isCloudSessionLive(session);
  const forks = useSessionForks(session, caps.supports_fork && !isMirror);
  const lastTurnFiles = useLastTurnFiles({ session, historyReady, turnEnds });
  const [forkParentTitle, setForkParentTitle] = useState<string>();
  const notes = useTranscriptNotes({ session, send, messageOptions, forkParentTitle });
  const markdown = useTranscriptExport({ session, conversation, notes, lastTurnFiles });
  usePageCommands({
    sessionId,
    session,
    conversation,
    timeline,
    sides,
    isMirror,
    canEdit,
    forkLast: forks.forkLast,
    sideChatOk,
    markdown,
  });
  useJumpToSeq({
    sessionId,
    timeline,
    isEnabled: useParams().sessionId === sessionId && !isMirror,
    lastSeq: session?.last_seq,
    isHistoryReady: historyReady,
  });

  useSessionLists(session, reloadSession);
  useGone(isMirror ? pane : undefined, session, loadError);
  useBannerNotice(sessionId, conversation);
  useRealtimeNotice(sessionId, conversation.conn);
  useWakingServer(session?.state);

  const hasUnsent = useHasUnsent(sessionId);
  const isFailed = !session && loadError !== undefined;
  return (
    <PreviewOpenProvider value={previewOpener}>
      <div ref={hostRef} className="session-page">
        <div className="page-main">
          <SessionPageHeader
            session={session}
            pane={pane}
            drawer={isPane ? undefined : sides.drawer}
            onRenamed={() => void reloadSession()}
            menuButton={menuButton}
            menu={{
              markdown,
              forkSeq: forks.lastSeq,
              forkWhy: forks.why,
              onSideChat: sideChatOk ? sides.sideChat.open : undefined,
            }}
            summary={!isPane && <TaskSummaryButton sessionId={sessionId} drawer={sides.drawer} />}
          />
          <ForkParentTitle session={session} onTitle={setForkParentTitle} />
          {session && <SessionStatusBanners session={session} isHistoryLoading={!historyReady} />}
          {isFailed && (
            <div className="session-failed">
              <ErrorBanner
                error={loadError}
                format={(error) => t(texts.loadFailed) + uiErrorText(error)}
                onRetry={() => void reloadSession()}
              />
            </div>
          )}
          {session || hasUnsent ? (
            <SessionTranscript
              sessionId={sessionId}
              session={session}
              project={project}
              conversation={conversation}
              messageOptions={messageOptions}
              timeline={timeline}
              sides={sides}
              isPane={isPane}
              isMirror={isMirror}
              canEdit={canEdit}
              notes={notes}
              lastTurnFiles={lastTurnFiles}
              showQueued={sending.showQueued}
              fork={forks.entry}
              onReady={setScrollElement}
            />
          ) : (
            <Opening isLoading={!isFailed} />
          )}
          {session && !isPane && <TaskSummary {...sides} session={session} turnEnds={turnEnds} />}
          {session && !isPane && (
            <ChatMapHost
              session={session}
              live={conversation.live}
              timeline={timeline}
              scrollElement={scrollElement}
            />
          )}
          {isMirror && (
            <div className="dock">
              <div className="pg-cp">{t(texts.placeholder)}</div>
            </div>
          )}
          <SessionDock
            sessionId={sessionId}
            session={session}
            conversation={conversation}
            sending={sending}
            controls={controls}
            timeline={timeline}
            scrollElement={scrollElement}
            isPane={isPane}
            disabledReason={disabledReason}
            showPreview={sides.showPreview}
            isHidden={isMirror || isFailed}
          />
        </div>
        {session && (
          <SessionSides
            session={session}
            sides={sides}
            hostRef={hostRef}
            timeline={timeline}
            isPane={isPane}
            isMirror={isMirror}
            sideChatOk={sideChatOk}
            turnEnds={turnEnds}
            canStopSubagents={caps.supports_subagent_stop === true}
            projectName={project?.name ?? ''}
            ask={ask}
          />
        )}
      </div>
    </PreviewOpenProvider>
  );
}

/** Why the session takes no messages. */
function useDisabledReason(session: Session | undefined): string | undefined {
  const t = useT();
  const isControlledHere = useControlledHere(session) && session?.state === 'remote';
  if (!session || isSessionLive(session.state) || isControlledHere) return undefined;
  return t(readOnlyReasonText(session, sessionStateText(session)));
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

function useHasUnsent(sessionId: string): boolean {
  const { outbox } = useAppServices();
  return useStore(outbox.store, (state) => selectOutbox(sessionId)(state).length > 0);
}
