import { lookUp } from '@qd/core/lookUp.ts';
import { withoutStop } from '@qd/core/text.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  Dialog,
  DialogActions,
  Icon,
  Input,
  Spinner,
  Status,
} from '#kit/ui/index.ts';
import { useProjectChats } from '../list/useProjectChats.ts';
import { projectTexts } from '../texts.ts';
import './delete.css';
import { deleteTexts as texts } from './deleteTexts.ts';
import { checkUnpushed, unpushedCheckErrorText } from './unpushedCheck.ts';
import { hasUnpushed, UnpushedRepoList } from './UnpushedRepoList.tsx';

export interface DeleteProjectDialogProps {
  projectId: string;
  name: string;
  onClose: () => void;
  /** The service has deleted the project. */
  onRemoved?: () => void;
  /** Brings the lists up to date, then closes the dialog or leaves the page. */
  onDeleted: () => Promise<void>;
}

/**
 * Asks before a project is deleted. Where work would be lost that was never pushed, or nobody knows,
 * the user has to type the project's name.
 */
export function DeleteProjectDialog(props: DeleteProjectDialogProps) {
  const { projectId, name, onClose, onRemoved, onDeleted } = props;
  const t = useT();
  const { call } = useAppServices().api;
  const { sessions } = useShellActions();
  const listed = () => lookUp(sessions.getState().lists, projectId) ?? [];
  const { length: chatCount } = useProjectChats(projectId, listed);

  const { data: tasks = [] } = useAsyncData(
    async () =>
      (await call('schedule.ListSchedules', { project_id: projectId, scope: 'project' })).items,
    [call, projectId],
  );
  const check = useAsyncData(() => checkUnpushed(call, projectId), [call, projectId]);
  const isLocal = check.data === 'local';
  const changes = check.data === 'local' ? undefined : check.data;
  const mustType = check.error !== undefined || changes?.has_changes === true;
  const [text, setText] = useState('');
  const isAllowed = !check.loading && (!mustType || text.trim() === name.trim());

  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<unknown>();
  async function remove(): Promise<void> {
    setBusy(true);
    setError(undefined);
    try {
      await call('project.DeleteProject', { project_id: projectId });
      onRemoved?.();
      await onDeleted();
    } catch (failure) {
      setError(failure);
      setBusy(false);
    }
  }

  return (
    <Dialog
      title={t(texts.title, { name })}
      titleBadge={<Icon name="warn" className="dp-warn" />}
      desc={[
        t(texts.body),
        isLocal && t(texts.localSafe),
        chatCount > 0 && t(texts.chatsArchived, { n: chatCount }),
        tasks.length > 0 && t(texts.tasksDeleted, { n: tasks.length }),
      ]
        .filter(Boolean)
        .join('')}
      closable
      onClose={() => {
        if (!isBusy) onClose();
      }}
      footer={
        <DialogActions isBusy={isBusy} onCancel={onClose}>
          <Button className="btn-danger-fill" busy={isBusy} disabled={!isAllowed} onClick={remove}>
            {t(projectTexts.deleteProject)}
          </Button>
        </DialogActions>
      }
    >
      {!mustType && error === undefined && (
        // It keeps its line when the check has ended, so that the buttons stay where they are.
        <Status className="dp-check">
          {check.loading && (
            <>
              <Spinner size={12} />
              {t(texts.checking)}
            </>
          )}
        </Status>
      )}
      {check.error !== undefined && (
        <Banner tone="warning">
          {t(texts.stillTyped, { reason: withoutStop(unpushedCheckErrorText(check.error, t)) })}
        </Banner>
      )}
      {changes?.has_changes && (
        <div className="dp-lost">
          <p role="alert">
            <Icon name="branch" />
            {t(texts.unpushed)}
          </p>
          {changes.repos.filter(hasUnpushed).map((repo) => (
            <UnpushedRepoList key={`${repo.repo_dir}-${repo.source_id ?? ''}`} repo={repo} />
          ))}
        </div>
      )}
      {mustType && (
        <label className="qd-fld">
          <span>
            {t(texts.typeLead)} <b>{name}</b> {t(texts.typeTail)}
          </span>
          <Input
            autoFocus
            aria-label={t(texts.typeLabel)}
            placeholder={name}
            autoComplete="off"
            spellCheck={false}
            value={text}
            readOnly={isBusy}
            onChange={(event) => setText(event.target.value)}
          />
        </label>
      )}
      {error !== undefined && (
        <Banner tone="danger">{t(projectTexts.failed, { error: uiErrorText(error) })}</Banner>
      )}
    </Dialog>
  );
}
