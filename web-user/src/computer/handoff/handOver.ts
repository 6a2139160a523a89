import type { Session } from '@qd/contracts/session.ts';
import type { RunLocation } from '@qd/core/platform/localRun.ts';
import type { AppServices } from '#app/appServices.ts';
import { translate } from '#kit/text/language.ts';
import type { PushToast } from '#kit/ui/index.ts';
import { askFolderAccess } from '../device-links/folder/askFolderAccess.tsx';
import { handoffTexts as texts } from './handoffTexts.ts';
import { isProjectLocalOnly } from './isProjectLocalOnly.ts';
import { askLocalPermission } from './LocalPermissionDialog.tsx';
import { startHandoff } from './startHandoff.ts';

/** Moves a chat, with all that has to be asked or done before. */
export async function handOver(
  app: AppServices,
  session: Session,
  target: RunLocation,
  toast: PushToast,
): Promise<void> {
  const { platform, api, bus } = app;
  const { helper, sync } = platform;
  const { project_id: projectId, local_permission_mode: known } = session;
  if (!helper) return;

  const permission = target === 'local' && !known ? await askLocalPermission(app) : undefined;
  if (permission === null) return;
  if (target === 'cloud' && projectId && sync && (await isProjectLocalOnly(api, projectId))) {
    bus
      .call('sync.startFirstSync', { projectId })
      .catch(() => toast(translate(texts.uploadFirst), { error: true }));
    return;
  }
  await startHandoff({
    helper,
    session,
    target,
    toast,
    permission,
    sync,
    ...(projectId && {
      askFolder: sync && (() => askFolderAccess(app, { projectId, origin: 'handoff' }, toast)),
      openConflicts() {
        bus.call('sync.openConflicts', { projectId }).catch(() => {
          // The toast has told of them.
        });
      },
    }),
  });
}
