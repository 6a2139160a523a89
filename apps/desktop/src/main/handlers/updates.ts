import type { LocalServices } from '../localServices.ts';
import type { QuitControl } from '../quit/quitControl.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface UpdateHandlerOptions extends Pick<LocalServices, 'updates'> {
  quitGuard: Pick<QuitControl, 'busy' | 'cancelInstall'>;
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
