import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { QuitRequest } from '@qd/core/ipc/records.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { Subscribe } from '@qd/core/platform/ports.ts';
import { createHostSender } from '../ports/hostSender.ts';

export type QuitReply = 'cancel' | 'whenDone' | 'now';

export interface QuitQuestions {
  onQuitRequested: Subscribe<QuitRequest>;
  replyQuit: (action: QuitReply) => void;
  lastReply: () => QuitReply | null;
  /** Asks as the host does. */
  ask: (request: QuitRequest) => void;
}

/**
 * The host asks before it quits while sessions run on this computer, and waits for the answer. With
 * nobody to ask, as before the sign-in, it quits when they are done.
 */
export function createQuitQuestions(bridge: DesktopBridge): QuitQuestions {
  const send = createHostSender(bridge);
  const listeners = createListeners<QuitRequest>();
  let lastReply: QuitReply | null = null;

  function replyQuit(action: QuitReply): void {
    lastReply = action;
    void send('app:replyQuit', { action });
  }

  function ask(request: QuitRequest): void {
    if (listeners.size === 0) replyQuit('whenDone');
    listeners.emit(request);
  }
  bridge.on('app:quitRequested', ask);

  return {
    onQuitRequested: listeners.add,
    replyQuit,
    lastReply: () => lastReply,
    ask,
  };
}
