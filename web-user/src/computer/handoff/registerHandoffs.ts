import { onUserGone } from '#app/appReset.ts';
import type { AppServices } from '#app/appServices.ts';
import { bindQuitGuard } from './quit/bindQuitGuard.tsx';
import { forgetHandoffs } from './startHandoff.ts';

/** Follows the moves of chats for the user who began them, and asks before the app quits. Returns the undo. */
export function registerHandoffs(app: AppServices): () => void {
  const undos = [onUserGone(app, forgetHandoffs), bindQuitGuard(app)];
  return () => {
    for (const undo of undos.toReversed()) undo();
  };
}
