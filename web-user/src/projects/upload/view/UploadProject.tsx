import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  classNames,
  Icon,
  InfoTip,
  isFocusLost,
  Spinner,
  useFileDrop,
  useLatest,
} from '#kit/ui/index.ts';
import type { ProjectImportHost } from '../../create/projectImportHost.ts';
import { projectTexts } from '../../texts.ts';
import { ChosenFileError } from '../pack/chosenFileErrors.ts';
import { excludedSummary } from '../uploadSelection.ts';
import { ChosenFolderTile } from './ChosenFolderTile.tsx';
import { createFolderUpload } from './folderUpload.ts';
import './upload.css';
import { UploadSteps } from './UploadSteps.tsx';
import { useFolderChoice } from './useFolderChoice.ts';
import { viewTexts as texts } from './viewTexts.ts';

export interface UploadProjectProps {
  host: ProjectImportHost;
  /** Takes the buttons. */
  footer: HTMLElement | null;
  onDone: (projectId: string) => void;
  /** Closes the sheet. */
  onCancel: () => void;
  /** Told true while an upload is shown, also after its failure. */
  onRunning: (isRunning: boolean) => void;
}

/**
 * Makes a project of a folder on this computer. Taking it out of the page ends the upload, and removes
 * the project that isn't whole.
 */
export function UploadProject({ host, footer, onDone, onCancel, onRunning }: UploadProjectProps) {
  const t = useT();
  const { api } = useAppServices();
  const latest = useLatest({ host, onDone, onRunning });
  const [upload] = useState(() =>
    createFolderUpload({
      api,
      scheduler: sharedScheduler(),
      host: () => latest.current.host,
      onDone: (projectId) => latest.current.onDone(projectId),
    }),
  );
  useEffect(() => upload.open(), [upload]);
  const { progress } = useStore(upload.state);
  const isRunning = progress !== undefined;
  useEffect(() => latest.current.onRunning(isRunning), [latest, isRunning]);

  const { choice, isReading, chooseFrom, drop } = useFolderChoice(host.toast);
  // The project keeps the name of the first folder.
  const [projectName, setProjectName] = useState('');
  if (!projectName && choice?.name) setProjectName(choice.name);

  const box = useRef<HTMLDivElement>(null);
  const picker = useRef<HTMLInputElement>(null);
  const { over } = useFileDrop(box, {
    onFiles(_files, items) {
      if (!isRunning) drop(items);
    },
  });
  const choose = () => picker.current?.click();

  const canStart =
    !isReading &&
    choice?.weight !== undefined &&
    !choice.weight.problem &&
    choice.included.length > 0 &&
    projectName.trim() !== '';
  const startButton = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // The button that chose the folder is gone.
    if (canStart && isFocusLost()) startButton.current?.focus();
  }, [canStart]);
  function start(): void {
    if (choice) upload.start({ name: choice.name, projectName, files: choice.included });
  }

  const excluded = choice && excludedSummary(choice.excluded, t);
  const buttons = !progress ? (
    <>
      <InfoTip label={t(texts.uploadInfo)}>
        {t(texts.uploadNote)}
        {excluded && t(texts.uploadNoteThis, { text: excluded })}
      </InfoTip>
      <span className="sp" />
      <Button onClick={onCancel}>{t(commonWords.cancel)}</Button>
      <Button ref={startButton} variant="primary" disabled={!canStart} onClick={start}>
        {t(projectTexts.getStarted)}
      </Button>
    </>
  ) : (
    <>
      <span className="sp" />
      {progress.error === undefined ? (
        <Button onClick={upload.cancel}>{t(texts.cancelUpload)}</Button>
      ) : (
        <>
          <Button
            onClick={() => {
              upload.clear();
              onCancel();
            }}
          >
            {t(commonWords.close)}
          </Button>
          {progress.error instanceof ChosenFileError ? (
            <Button variant="primary" autoFocus onClick={choose}>
              {t(texts.chooseFolder)}
            </Button>
          ) : (
            <Button variant="primary" autoFocus onClick={start}>
              {t(commonWords.retry)}
            </Button>
          )}
        </>
      )}
    </>
  );

  return (
    <div ref={box} className="up">
      {progress ? (
        <UploadSteps progress={progress} name={projectName} folderName={choice?.name ?? ''} />
      ) : choice ? (
        <ChosenFolderTile choice={choice} isOver={over} onChange={choose} />
      ) : (
        <div className={classNames('up-drop', over && 'is-over')}>
          {isReading ? (
            <Spinner size={24} label={t(commonWords.loading)} />
          ) : (
            <Icon name="folder" size={24} />
          )}
          <b>{t(texts.dropHere)}</b>
          <small>{t(texts.or)}</small>
          <Button disabled={isReading} onClick={choose}>
            {t(texts.chooseFolder)}
          </Button>
        </div>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        webkitdirectory=""
        aria-label={t(texts.chooseFolderLabel)}
        onChange={({ target }) => {
          // Another folder takes the place of one that couldn't be packed.
          upload.clear();
          chooseFrom(target);
        }}
      />
      {footer && createPortal(buttons, footer)}
    </div>
  );
}
