import { useEffect } from 'react';
import { useLocation, useNavigate, useParams } from 'react-router';
import { takeFirstMessage, type FirstMessage } from '#app/shell/index.ts';
import { isFocusLost, isWideLayout } from '#kit/ui/index.ts';
import { findLiveComposer } from '../composer/index.ts';
import type { SessionConversation } from '../useSessionConversation.ts';
import type { OpenChat } from './useOpenChat.ts';

/** What whoever opens a session's page asks of it, by the state of the navigation. */
interface Opening {
  /** Where the first message of a new task waits. */
  firstToken?: string;
  focusComposer?: boolean;
}

/**
 * Sends what the user wrote on the page that created the session, and lets them write on. It doesn't
 * wait for the session to load: whoever goes on to another chat before that must not lose the message.
 */
export function useOpening({ sessionId, conversation, isMirror }: OpenChat): void {
  const { send } = conversation;
  const { pathname, state } = useLocation();
  const isOpen = useParams().sessionId === sessionId;
  const navigate = useNavigate();
  const { firstToken, focusComposer } = (state ?? {}) as Opening;
  const isInUse = isOpen && !isMirror;

  useEffect(() => {
    // Whoever has come here by a link or from another chat writes on. A phone would open its keyboard
    // over the chat.
    const goOn = () => isFocusLost() && findLiveComposer(sessionId)?.focus();
    if (isInUse && isWideLayout()) afterDialog(goOn);
  }, [isInUse, sessionId]);

  useEffect(() => {
    if (!isInUse || !(firstToken || focusComposer)) return;
    const message = takeFirstMessage(firstToken, sessionId);
    if (message) sendInOrder(message, send);
    if (focusComposer) afterDialog(() => findLiveComposer(sessionId)?.focus());
    // A reload, or the way back through the history, must not find the token again.
    void navigate(pathname, { replace: true });
  }, [isInUse, firstToken, focusComposer, sessionId, pathname, navigate, send]);
}

/** An open dialog, such as that of a payment, keeps the focus to itself. */
function afterDialog(run: () => void): void {
  const dialog = document.querySelector('dialog:modal');
  if (dialog) dialog.addEventListener('close', run, { once: true });
  else run();
}

/** Hands over all at once, so that a reload loses none. They go out one after another. */
function sendInOrder(
  { sentAt: startedAt, followUps = [], ...first }: FirstMessage,
  send: SessionConversation['send'],
): void {
  for (const message of [{ ...first, startedAt }, ...followUps]) {
    const { text, attachments = [], ...options } = message;
    void send(text, attachments, options);
  }
}
