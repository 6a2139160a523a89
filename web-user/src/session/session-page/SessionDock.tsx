import type { Session } from '@qd/contracts/session.ts';
import { useState, type RefObject } from 'react';
import { NoticeRegion } from '#app/notices/index.ts';
import { isSessionBusy, sessionViewTexts as texts } from '#app/sessions/index.ts';
import { dropHandoffDraft, getHandoffDraft } from '#app/shell/index.ts';
import { SessionSlot } from '#app/slots/index.ts';
import { useT } from '#kit/text/useT.ts';
import { AutoFallbackNotice, PausedSourceNotice } from '#models/model-choice/index.ts';
import { ApprovalAsksMarker } from '../approvals/index.ts';
import { useComposerAnnotations } from '../attachments/index.ts';
import { JumpDock } from '../chat-map/index.ts';
import { ComposerHost, useSlashCommandSource } from '../composer/index.ts';
import { PermissionPicker, useSessionPermission } from '../permissions/index.ts';
import { QueuedTray } from '../queue/index.ts';
import type { TimelineHandle } from '../timeline/index.ts';
import type { SessionConversation } from '../useSessionConversation.ts';
import { SessionContextRing } from './context-ring/index.ts';
import { SessionModelPicker, type ModelControls } from './model/index.ts';
import { publishDockHeight } from './publishDockHeight.ts';
import type { Sending } from './sending/useSending.ts';
import { ComposerStatusStrip } from './status/index.ts';
import { useSessionAttachments } from './useSessionAttachments.ts';

export interface SessionDockProps {
  sessionId: string;
  session: Session | undefined;
  conversation: SessionConversation;
  sending: Sending;
  controls: ModelControls;
  timeline: RefObject<TimelineHandle | null>;
  scrollElement: HTMLElement | null;
  /** Where notes on pages are changed. */
  showPreview: (() => void) | undefined;
  isPane: boolean;
  /** As while the user works in another pane. The dock stays, with all that isn't sent. */
  isHidden: boolean;
  /** Why the session takes no messages. */
  disabledReason: string | undefined;
}

/** What stands below the chat: what goes on, what waits, and the place to write. */
export function SessionDock(props: SessionDockProps) {
  const { sessionId, session, conversation, sending, controls, isHidden } = props;
  const { stop, stopping, reloadSession, live } = conversation;
  const t = useT();
  const permission = useSessionPermission(session, reloadSession);
  const [handoff] = useState(() => getHandoffDraft(sessionId));
  const isBusy = session !== undefined && isSessionBusy(session.state);

  return (
    <div ref={props.isPane ? undefined : publishDockHeight} className="dock" hidden={isHidden}>
      <JumpDock
        timeline={props.timeline}
        scrollElement={props.scrollElement}
        busy={session?.state === 'running' || session?.state === 'starting'}
      />
      <NoticeRegion scope={sessionId} />
      {session && <ComposerStatusStrip session={session} />}
      <QueuedTray {...sending.tray} />
      {!isHidden && <ApprovalAsksMarker sessionId={sessionId} />}
      {session && !isHidden && <SessionSlot name="composer.intervention" session={session} />}
      {session && <AutoFallbackNotice session={session} />}
      {session && (
        <PausedSourceNotice session={session} isShown={!isHidden} onSwitch={controls.resumeOn} />
      )}
      <ComposerHost
        sessionId={sessionId}
        placeholder={t(texts.placeholder)}
        disabled={props.disabledReason !== undefined}
        disabledReason={props.disabledReason}
        canStop={isBusy}
        stopping={stopping}
        onStop={stop}
        attachments={useSessionAttachments(sessionId, session)}
        annotations={useComposerAnnotations(sessionId, props.showPreview)}
        initialText={handoff?.text}
        handoff={handoff}
        onHandoffUsed={() => dropHandoffDraft(sessionId)}
        slash={useSlashCommandSource({ session_id: sessionId })}
        delivery={sending.delivery}
        queueFull={sending.queueFull}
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
