import type { Session } from '@qd/contracts/session.ts';
import type { RunLocation } from '@qd/core/platform/localRun.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { loadCode } from '#app/late-parts/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useToast } from '#kit/ui/index.ts';

/** Moves the chat to the cloud server or to this computer. All that happens is told in toasts. */
export function useHandoff(session: Session): (target: RunLocation) => void {
  const app = useAppServices();
  const toast = useToast();
  return (target) => {
    loadCode(() => import('./handOver.ts'))
      .then(({ handOver }) => handOver(app, session, target, toast))
      .catch((error: unknown) => toast(uiErrorText(error), { error: true }));
  };
}
