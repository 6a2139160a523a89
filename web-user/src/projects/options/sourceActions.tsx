import type { ProjectSource } from '@qd/contracts/project.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useShowToast } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import { useGithubGrants } from '../github/index.ts';
import { AddRepositoriesDialog } from './AddRepositoriesDialog.tsx';
import { addFolderErrorText, pullErrorText } from './sourceErrors.ts';
import { AddSourceRow } from './SourceList.tsx';
import { projectSourcesTexts as texts } from './sourcesTexts.ts';

/** What came of an action. */
export interface SourceNews {
  isFailure: boolean;
  text: TextPair;
}

interface SourceActionProps {
  /** Undefined when a new action begins. */
  onNews: (news: SourceNews | undefined) => void;
}

export interface PullButtonProps extends SourceActionProps {
  projectId: string;
  source: ProjectSource;
  onChanged: () => void;
}

/** Brings the copy on the cloud server up to date with GitHub. */
export function PullButton({ projectId, source, onChanged, onNews }: PullButtonProps) {
  const { source_id = '', repo_full_name: repo = '' } = source;
  const t = useT();
  const { call } = useAppServices().api;
  const [isBusy, setBusy] = useState(false);

  async function pull(): Promise<void> {
    onNews(undefined);
    setBusy(true);
    try {
      await call('project.PullSource', { project_id: projectId, source_id });
      onNews({ isFailure: false, text: formatPair(texts.pulled, { repo }) });
      onChanged();
    } catch (error) {
      onNews({ isFailure: true, text: pullErrorText(error) });
    }
    setBusy(false);
  }

  return (
    <IconButton
      size="sm"
      icon="refresh"
      label={t(texts.pullOf, { repo })}
      data-tip={t(texts.pullTip)}
      busy={isBusy}
      onClick={pull}
    />
  );
}

export interface AddFolderRowProps extends SourceActionProps {
  /** Lets the user choose a folder of this computer. Answers nothing when they don't. */
  onAddFolder: () => Promise<{ name: string } | null>;
  onChanged: () => void;
}

export function AddFolderRow({ onAddFolder, onChanged, onNews }: AddFolderRowProps) {
  const t = useT();
  const toast = useShowToast();
  const [isBusy, setBusy] = useState(false);

  async function add(): Promise<void> {
    onNews(undefined);
    setBusy(true);
    try {
      const added = await onAddFolder();
      if (added) {
        toast(t(texts.folderAdded, { name: added.name }));
        onChanged();
      }
    } catch (error) {
      onNews({ isFailure: true, text: addFolderErrorText(error) });
    }
    setBusy(false);
  }

  return (
    <AddSourceRow icon="folder-add" busy={isBusy} onClick={add}>
      {t(texts.addFolder)}
    </AddSourceRow>
  );
}

export interface AddRepositoryRowProps extends SourceActionProps {
  projectId: string;
  sources: readonly ProjectSource[];
  onChanged: () => void;
}

export function AddRepositoryRow(props: AddRepositoryRowProps) {
  const { projectId, sources, onChanged, onNews } = props;
  const t = useT();
  const toast = useShowToast();
  const github = useGithubGrants();
  const [isOpen, setIsOpen] = useState(false);

  function add(): void {
    switch (github.state) {
      case 'ready':
        setIsOpen(true);
        break;
      case 'loading':
        toast(t(texts.ghLoading));
        break;
      case 'error':
        toast(t(texts.ghFailed, { error: uiErrorText(github.error) }));
        void github.reload();
        break;
      case 'reauth':
      case 'none':
        toast(t(texts.ghConnect));
        break;
    }
  }

  return (
    <>
      <AddSourceRow icon="plus" onClick={add}>
        {t(texts.addRepo)}
      </AddSourceRow>
      {isOpen && github.state === 'ready' && (
        <AddRepositoriesDialog
          projectId={projectId}
          grant={github.grant}
          taken={sources.flatMap(({ repo_full_name }) => repo_full_name ?? [])}
          onClose={() => setIsOpen(false)}
          onDone={(names) => {
            onNews({
              isFailure: false,
              text: formatPair(texts.added, { repo: names.join('、') }),
            });
            onChanged();
          }}
        />
      )}
    </>
  );
}
