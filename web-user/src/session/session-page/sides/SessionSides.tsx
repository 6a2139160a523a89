import type { Session } from '@qd/contracts/session.ts';
import type { RefObject } from 'react';
import { useThisDeviceId } from '#app/platformHooks.ts';
import { isLocalRunSite, previewRunSite } from '#panel/preview/model/index.ts';
import {
  SessionPageDrawer,
  useDrawerTabReconciler,
  usePreviewPortsAutoOpen,
} from '#panel/session-drawer/index.ts';
import { SideChatPanel } from '../../side-chat/index.ts';
import { useSubagentDrawer } from '../../subagents/index.ts';
import { dragTaskSummary, taskSummaries } from '../../task-summary/index.ts';
import { useAskAgent } from '../sending/useAskAgent.ts';
import type { Sending } from '../sending/useSending.ts';
import type { OpenChat } from '../useOpenChat.ts';

export interface SessionSidesProps {
  chat: OpenChat;
  /** Of the chat. */
  session: Session;
  sending: Sending;
  /** The element that page and panel share. */
  hostRef: RefObject<HTMLElement | null>;
}

/** The panel beside the chat, and what opens in it by itself. */
export function SessionSides({ chat, session, sending, hostRef }: SessionSidesProps) {
  const { sessionId, conversation, can, sides, isPane, isMirror } = chat;
  const { turnEnds } = conversation;
  const ask = useAskAgent(sending);
  const { drawer } = sides;
  const { side, setSide } = drawer;
  const serverOpen = useDrawerTabReconciler({
    sessionId,
    pane: isPane,
    sideChatOk: can.sideChat,
    serverOk: session.control_side !== 'local',
    openSideChat: sides.sideChat.open,
    localExternal: isLocalRunSite(previewRunSite(session, useThisDeviceId())),
  });
  usePreviewPortsAutoOpen({
    session,
    sessionId,
    // Where nothing can show it, no preview opens.
    mirror: isMirror || !sides.showPreview,
    pane: isPane,
    side,
    setSide,
    turn: turnEnds,
    pageRef: hostRef,
  });
  const agents = useSubagentDrawer({
    sessionId,
    drawer,
    timeline: chat.timeline,
    canStop: can.stopSubagents,
    onOpenFile: sides.openFile,
  });

  if (isPane) {
    // It stays while another pane is in use, with the focus that it has had once.
    return can.sideChat && sides.sideChat.isOpen ? (
      <div hidden={isMirror}>
        <SideChatPanel sessionId={sessionId} onClose={sides.sideChat.close} />
      </div>
    ) : null;
  }
  if (!sides.isOffered) return null;
  return (
    <SessionPageDrawer
      sess={session}
      drawer={drawer}
      hostRef={hostRef}
      projectName={chat.project?.name ?? ''}
      refreshKey={turnEnds}
      focusFile={sides.focusFile}
      agents={agents}
      serverOpen={serverOpen}
      ask={ask}
      onDrag={(drag) =>
        taskSummaries.change(sessionId, dragTaskSummary(drag?.width, window.innerWidth))
      }
      sideChatOk={can.sideChat}
      onClosePreview={sides.closePreview}
    />
  );
}
