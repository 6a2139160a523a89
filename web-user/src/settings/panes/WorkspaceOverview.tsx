/*
 * Sums up the workspace in three rows: its name with a way to change it, the number of projects,
 * and who belongs to it. Name and membership come from the settings host at once, while the
 * projects are loaded and go through loading, failed and counted. The rename dialog is mounted
 * only while it is open, so each opening starts from the current name.
 */
import { useState } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import { useSettingsHost, type SettingsHost } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, SettingsRow } from '#kit/ui/index.ts';
import { useWorkspaceProjects } from '../useWorkspaceProjects.ts';
import { WorkspaceRenameDialog } from './WorkspaceRenameDialog.tsx';
import { workspaceTexts as texts } from './workspaceTexts.ts';

/** What the workspace is called, holds, and who is in it. */
export function WorkspaceOverview() {
  const t = useT();
  const { call } = useSettingsEnv();
  const { me, go } = useSettingsHost();
  const { workspace_id: workspaceId, name = '' } = me.workspace;
  const { data: projects, error, reload } = useWorkspaceProjects(call, workspaceId);
  const [isRenaming, setIsRenaming] = useState(false);

  // An error counts only while there is no list. With a list from before, its number and the View
  // button stay, even if a later reload failed.
  const hasFailed = !projects && error !== undefined;
  return (
    <div className="sgroup">
      <SettingsRow title={t(texts.workspaceName)} sub={name || t(texts.untitled)}>
        <Button variant="plain" onClick={() => setIsRenaming(true)}>
          {t(commonWords.edit)}
        </Button>
      </SettingsRow>
      <SettingsRow
        title={t(texts.projects)}
        sub={
          projects
            ? t(texts.projectCount, { n: projects.length })
            : hasFailed
              ? t(texts.loadFailed, { error: uiErrorText(error) })
              : t(commonWords.loadingEllipsis)
        }
      >
        {hasFailed ? (
          <Button variant="plain" onClick={() => void reload()}>
            {t(commonWords.retry)}
          </Button>
        ) : (
          <Button variant="plain" onClick={() => go?.('/settings/projects')}>
            {t(commonWords.view)}
          </Button>
        )}
      </SettingsRow>
      <SettingsRow title={t(texts.members)} sub={t(membersText(me))} />
      {isRenaming && <WorkspaceRenameDialog current={name} onClose={() => setIsRenaming(false)} />}
    </div>
  );
}

/**
 * The type is checked first, so a team never gets the wording for one person. Otherwise the
 * owner's id decides: 'u1' owning and 'u1' signed in gives justYou, a different id gives notOwner.
 */
function membersText({ user, workspace: { type, owner_user_id } }: SettingsHost['me']) {
  if (type === 'team') return texts.team;
  return owner_user_id === user.user_id ? texts.justYou : texts.notOwner;
}
