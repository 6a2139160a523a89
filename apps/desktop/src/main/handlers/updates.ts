import type { LocalServices } from '../local-services.ts';
import type { QuitGuard } from '../quit-guard.ts';
import type { HandlersOf } from './handlers-of.ts';

/** The quit guard together with the update that may be waiting to be installed. */
export interface QuitControl extends Pick<QuitGuard, 'reply' | 'busy'> {
  /** The update stays downloaded. */
  cancelInstall: () => void;
}

export interface UpdateHandlerOptions extends Pick<LocalServices, 'updates'> {
  quitGuard: QuitControl;
}

export function updateHandlers(options: UpdateHandlerOptions): HandlersOf<'updates'> {
  const { updates, quitGuard } = options;
  return {
    'updates:check': () => updates.check(),
    'updates:getStatus': () => updates.status(),
    'updates:download': () => updates.download(),
    'updates:install': () => updates.install(),
    'updates:localTasks': () => quitGuard.busy(),
    'updates:cancelInstall': () => quitGuard.cancelInstall(),
  };
}
