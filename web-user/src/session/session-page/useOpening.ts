import { useEffect } from 'react';
import { useLocation, useNavigate, useParams } from 'react-router';
import { isFocusLost, isWideLayout } from '#kit/ui/index.ts';
import { findLiveComposer } from '../composer/index.ts';
import type { OpenChat } from './useOpenChat.ts';

/** What whoever opens a session's page asks of it, by the state of the navigation. */
interface Opening {
  focusComposer?: boolean;
}

/** Lets whoever comes to the chat write there. */
export function useOpening({ sessionId, isMirror }: OpenChat): void {
  const { pathname, state } = useLocation();
  const isOpen = useParams().sessionId === sessionId;
  const navigate = useNavigate();
  const { focusComposer } = (state ?? {}) as Opening;
  const isInUse = isOpen && !isMirror;

  useEffect(() => {
    // Whoever has come here by a link or from another chat writes on. A phone would open its keyboard
    // over the chat.
    const goOn = () => isFocusLost() && findLiveComposer(sessionId)?.focus();
    if (isInUse && isWideLayout()) afterDialog(goOn);
  }, [isInUse, sessionId]);

  useEffect(() => {
    if (!isInUse || !focusComposer) return;
    afterDialog(() => findLiveComposer(sessionId)?.focus());
    // Neither a reload nor the way back through the history asks for it again.
    void navigate(pathname, { replace: true });
  }, [isInUse, focusComposer, sessionId, pathname, navigate]);
}

/** An open dialog, such as that of a payment, keeps the focus to itself. */
function afterDialog(run: () => void): void {
  const dialog = document.querySelector('dialog:modal');
  if (dialog) dialog.addEventListener('close', run, { once: true });
  else run();
}
