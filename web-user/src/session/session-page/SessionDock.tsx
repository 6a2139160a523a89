import { NoticeRegion } from '#app/notices/index.ts';
import { isPausedOffline, isSessionBusy, sessionViewTexts as texts } from '#app/sessions/index.ts';
import { SessionSlot } from '#app/slots/index.ts';
import { useT } from '#kit/text/useT.ts';
import { AutoFallbackNotice, PausedSourceNotice } from '#models/model-choice/index.ts';
import { ApprovalAsksMarker } from '../approvals/index.ts';
import { useComposerAnnotations } from '../attachments/index.ts';
import { JumpDock } from '../chat-map/index.ts';
import { ComposerHost, draftFilesOf, useSlashCommandSource } from '../composer/index.ts';
import { PermissionPicker, useSessionPermission } from '../permissions/index.ts';
import { QueuedTray } from '../queue/index.ts';
import { SessionContextRing } from './context-ring/index.ts';
import { SessionModelPicker } from './model/index.ts';
import { publishDockHeight } from './publishDockHeight.ts';
import { useHasArrived } from './sending/useHasArrived.ts';
import type { Sending } from './sending/useSending.ts';
import { ComposerStatusStrip, DeviceRemovedBanner } from './status/index.ts';
import type { OpenChat } from './useOpenChat.ts';
import { useSessionAttachments } from './useSessionAttachments.ts';

export interface SessionDockProps {
  chat: OpenChat;
  sending: Sending;
  /** Of the timeline, once that is laid out. */
  scrollElement: HTMLElement | null;
  /** As while the chat can't be loaded. The dock stays, with all that isn't sent. */
  isHidden: boolean;
}

/** What stands below the chat: what goes on, what waits, and the place to write. */
export function SessionDock({ chat, sending, scrollElement, isHidden }: SessionDockProps) {
  const { sessionId, session, conversation, controls, sides } = chat;
  const { stop, stopping, reloadSession, live } = conversation;
  const t = useT();
  const permission = useSessionPermission(session, reloadSession);
  const isBusy = session !== undefined && isSessionBusy(session.state);

  return (
    <div
      ref={chat.isPane ? undefined : publishDockHeight}
      className="dock"
      hidden={isHidden}
      inert={chat.isMirror}
    >
      <JumpDock
        sessionId={sessionId}
        timeline={chat.timeline}
        scrollElement={scrollElement}
        busy={session?.state === 'running' || session?.state === 'starting'}
      />
      <NoticeRegion scope={sessionId} />
      {session && <ComposerStatusStrip session={session} />}
      <QueuedTray {...sending.tray} />
      {!isHidden && <ApprovalAsksMarker sessionId={sessionId} />}
      {session && <SessionSlot name="composer.intervention" session={session} />}
      {session && <DeviceRemovedBanner session={session} project={chat.project} />}
      {session && <AutoFallbackNotice session={session} />}
      {session && (
        <PausedSourceNotice
          session={session}
          isShown={!chat.isMirror}
          onSwitch={controls.resumeOn}
        />
      )}
      <ComposerHost
        sessionId={sessionId}
        placeholder={t(sending.isAsking ? texts.afterAnswer : texts.placeholder)}
        disabled={sending.disabledReason !== undefined}
        disabledReason={sending.disabledReason}
        canStop={isBusy || (session !== undefined && isPausedOffline(session))}
        stopping={stopping}
        onStop={stop}
        attachments={useSessionAttachments(sessionId, session)}
        annotations={useComposerAnnotations(sessionId, sides.showPreview)}
        memory={draftFilesOf(sessionId)}
        hasArrived={useHasArrived(chat)}
        slash={useSlashCommandSource({ session_id: sessionId })}
        delivery={sending.delivery}
        queueFull={sending.queueFull}
        refusal={sending.refusal}
        left={permission && <PermissionPicker {...permission} />}
        right={
          session && (
            <>
              <SessionContextRing session={session} live={live} />
              <SessionModelPicker session={session} controls={controls} />
            </>
          )
        }
        onSend={sending.send}
      />
    </div>
  );
}
