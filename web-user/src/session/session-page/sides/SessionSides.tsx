import type { Session } from '@qd/contracts/session.ts';
import type { RefObject } from 'react';
import { useThisDeviceId } from '#app/platformHooks.ts';
import { isLocalRunSite, previewRunSite } from '#panel/preview/model/index.ts';
import {
  SessionPageDrawer,
  useDrawerTabReconciler,
  usePreviewPortsAutoOpen,
  type AskAgent,
} from '#panel/session-drawer/index.ts';
import { SideChatPanel } from '../../side-chat/index.ts';
import { useSubagentDrawer } from '../../subagents/index.ts';
import { dragTaskSummary, taskSummaries } from '../../task-summary/index.ts';
import type { TimelineHandle } from '../../timeline/index.ts';
import type { Sides } from './useSides.ts';

export interface SessionSidesProps {
  session: Session;
  sides: Sides;
  /** The element that page and panel share. */
  hostRef: RefObject<HTMLElement | null>;
  timeline: RefObject<TimelineHandle | null>;
  isPane: boolean;
  isMirror: boolean;
  sideChatOk: boolean;
  /** The agent can stop one of its subagents. */
  canStopSubagents: boolean;
  projectName: string;
  /** Counts the finished turns. */
  turnEnds: number;
  ask: AskAgent;
}

/** The panel beside the chat, and what opens in it by itself. */
export function SessionSides(props: SessionSidesProps) {
  const { session, sides, hostRef, isPane, isMirror, sideChatOk, turnEnds } = props;
  const { session_id: sessionId, control_side } = session;
  const { drawer } = sides;
  const { side, setSide } = drawer;
  const serverOpen = useDrawerTabReconciler({
    sessionId,
    pane: isPane,
    sideChatOk,
    serverOk: control_side !== 'local',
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
    timeline: props.timeline,
    canStop: props.canStopSubagents && control_side !== 'local',
    onOpenFile: sides.openFile,
  });

  if (isPane) {
    // It stays while another pane is in use, with the focus that it has had once.
    return sideChatOk && sides.sideChat.isOpen ? (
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
      projectName={props.projectName}
      refreshKey={turnEnds}
      focusFile={sides.focusFile}
      agents={agents}
      serverOpen={serverOpen}
      ask={props.ask}
      onDrag={(drag) =>
        taskSummaries.change(sessionId, dragTaskSummary(drag?.width, window.innerWidth))
      }
      sideChatOk={sideChatOk}
      onClosePreview={sides.closePreview}
    />
  );
}
