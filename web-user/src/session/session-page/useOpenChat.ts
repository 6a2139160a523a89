import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useMemo, useRef, type RefObject } from 'react';
import { isCloudSessionLive, isPausedOffline } from '#app/sessions/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useAgentCapabilities } from '#models/agent-capabilities/index.ts';
import type { SessionPane } from '../split/index.ts';
import type { TimelineHandle } from '../timeline/index.ts';
import { useSessionConversation, type SessionConversation } from '../useSessionConversation.ts';
import { useModelControls, type ModelControls } from './model/index.ts';
import { useSides, type Sides } from './sides/useSides.ts';

/** An open chat as all parts of its page know it. */
export interface OpenChat {
  sessionId: string;
  /** Undefined until it is known, as is its project. */
  session: Session | undefined;
  project: Project | undefined;
  /** What happens in the chat, and all that can be done there. */
  conversation: SessionConversation;
  can: ChatAbilities;
  /** With which model and effort it works. */
  controls: ModelControls;
  /** What can be looked at beside it. */
  sides: Sides;
  /** It shares the window with others, and has no right panel. */
  isPane: boolean;
  /** The user works in another pane. This one only shows its chat. */
  isMirror: boolean;
  timeline: RefObject<TimelineHandle | null>;
  /** Opens the chat's menu, in the header. */
  menuButton: RefObject<HTMLButtonElement | null>;
}

/** What the chat's agent lets the user do in this page. */
export interface ChatAbilities {
  /** Change messages that were sent. */
  edit: boolean;
  fork: boolean;
  sideChat: boolean;
  stopSubagents: boolean;
}

/** Opens a chat for its page. The record stays the same object while the agent writes. */
export function useOpenChat(sessionId: string, pane: SessionPane | undefined): OpenChat {
  const isPane = pane !== undefined;
  const isMirror = pane?.active === false;
  const timeline = useRef<TimelineHandle>(null);
  const menuButton = useRef<HTMLButtonElement>(null);

  const conversation = useSessionConversation(sessionId);
  const { session, reloadSession } = conversation;
  const { projects } = useShellActions();
  const project = projects.data?.find(({ project_id }) => project_id === session?.project_id);
  const can = useChatAbilities(session);
  const controls = useModelControls(session, reloadSession);
  const isStandalone = session?.standalone === true;
  const sides = useSides({ sessionId, isPane, isStandalone, menuButton });

  return useMemo(
    () => ({
      sessionId,
      session,
      project,
      conversation,
      can,
      controls,
      sides,
      isPane,
      isMirror,
      timeline,
      menuButton,
    }),
    [sessionId, session, project, conversation, can, controls, sides, isPane, isMirror],
  );
}

function useChatAbilities(session: Session | undefined): ChatAbilities {
  const { workspace } = useWorkspace();
  const caps = useAgentCapabilities(workspace.workspace_id, session?.harness, {
    sessionState: session?.state,
  });
  const isLocal = session?.control_side === 'local';
  // A message that waits for its turn must not take an open editor away.
  const isQueued = session?.state === 'queued' && !isLocal;
  const isLive =
    session !== undefined && (isCloudSessionLive(session) || isQueued || isPausedOffline(session));

  const edit = caps.supports_rewind && isLive;
  const fork = caps.supports_fork;
  const sideChat = caps.supports_side_chat && !isLocal && session?.origin !== 'assistant';
  const stopSubagents = caps.supports_subagent_stop === true && !isLocal;
  return useMemo(
    () => ({ edit, fork, sideChat, stopSubagents }),
    [edit, fork, sideChat, stopSubagents],
  );
}
