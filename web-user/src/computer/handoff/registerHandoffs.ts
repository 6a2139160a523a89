import { joinUndos } from '@qd/core/undos.ts';
import { onUserGone } from '#app/appReset.ts';
import type { AppServices } from '#app/appServices.ts';
import { bindQuitGuard } from './quit/bindQuitGuard.tsx';
import { forgetHandoffs } from './startHandoff.ts';

/** Follows the moves of chats for the user who began them, and asks before the app quits. Returns the undo. */
export function registerHandoffs(app: AppServices): () => void {
  return joinUndos([onUserGone(app, forgetHandoffs), bindQuitGuard(app)]);
}
