/*
 * Renames the workspace through the shared name dialog, which takes the checks, the save and the
 * wording of failures as callbacks. An empty name is answered with a message, and a service that
 * doesn't implement renaming gets a 'coming soon' text instead of a plain error.
 */
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { NameDialog } from '#app/NameDialog.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useSettingsHost } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { workspaceTexts as texts } from './workspaceTexts.ts';

const MAX_LENGTH = 64;

export interface WorkspaceRenameDialogProps {
  current: string;
  onClose: () => void;
}

export function WorkspaceRenameDialog({ current, onClose }: WorkspaceRenameDialogProps) {
  const t = useT();
  const toast = useToast();
  const { call } = useSettingsEnv();
  const { me, reloadWorkspace } = useSettingsHost();
  const { workspace_id } = me.workspace;

  return (
    <NameDialog
      title={t(texts.rename)}
      name={current}
      inputLabel={t(texts.workspaceName)}
      maxLength={MAX_LENGTH}
      problemOf={(name) => (name ? undefined : t(texts.emptyName))}
      save={async (name) => {
        // Only the name is sent, not the other settings. The workspace is reloaded before the
        // toast, so by the time it says saved, the reload has finished.
        await call('workspace.UpdateSettings', { workspace_id, settings: { name } });
        await reloadWorkspace?.();
        toast(t(commonWords.saved));
      }}
      failureOf={(error) => ({
        error: isApiErrorCode(error, 'NOT_IMPLEMENTED') ? t(texts.comingSoon) : uiErrorText(error),
      })}
      onClose={onClose}
    />
  );
}
