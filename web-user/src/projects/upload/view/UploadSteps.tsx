import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef, type ReactNode } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { renderWithElements } from '#kit/text/renderWithElements.tsx';
import { useT } from '#kit/text/useT.ts';
import { CopyButton, errorMessage, Icon, Spinner, Status } from '#kit/ui/index.ts';
import { ChosenFileError } from '../pack/chosenFileErrors.ts';
import { PathTooLongError, TAR_NAME_MAX, TAR_PREFIX_MAX } from '../pack/tar.ts';
import { UPLOAD_STEPS, type UploadProgress, type UploadStep } from './folderUpload.ts';
import { viewTexts as texts } from './viewTexts.ts';

const TITLES: Record<UploadStep, TextPair> = {
  pack: texts.stepPack,
  up: commonWords.upload,
  proc: texts.stepCheck,
  imp: texts.stepImport,
};

type StepStatus = 'done' | 'running' | 'failed' | 'waiting';

export interface UploadStepsProps {
  progress: UploadProgress;
  /** Of the project. */
  name: string;
  folderName: string;
}

/** How far an upload is, or where it has failed. */
export function UploadSteps({ progress, name, folderName }: UploadStepsProps) {
  const t = useT();
  const { step: current, error, guidance } = progress;
  const failure = error === undefined ? undefined : errorMessage(error);
  const place = `~/…/${folderName}`;

  // The button that began the upload is gone.
  const head = useRef<HTMLDivElement>(null);
  useEffect(() => head.current?.focus(), []);

  return (
    <>
      <div ref={head} className="up-hd" tabIndex={-1}>
        <b className="cut">{name}</b>
        <small className="cut" data-tip={place}>
          {place}
        </small>
      </div>
      <ol className="up-steps">
        {UPLOAD_STEPS.map((step, index) => {
          const status = statusOf(index, UPLOAD_STEPS.indexOf(current), failure !== undefined);
          return (
            <li key={step} className="up-step" data-status={status}>
              <span className="up-mark" aria-hidden>
                {status === 'done' && <Icon name="check" size={12} />}
                {status === 'running' && <Spinner size={18} />}
                {status === 'failed' && <Icon name="close" size={12} />}
                {status === 'waiting' && index + 1}
              </span>
              <div>
                <b>{t(TITLES[step])}</b>
                {status === 'failed' ? (
                  <small role="alert">
                    {error instanceof PathTooLongError ? t(texts.pathTooLongShort) : failure}
                  </small>
                ) : (
                  <StepLine step={step} status={status} progress={progress} />
                )}
              </div>
            </li>
          );
        })}
      </ol>
      {error instanceof PathTooLongError ? (
        <LongPath error={error} />
      ) : error instanceof ChosenFileError ? null : (
        <p className="up-note">
          {failure === undefined
            ? renderWithElements(t(texts.autoExclude), {
                gitignore: <code>.gitignore</code>,
                nm: <code>node_modules</code>,
                env: <code>.env</code>,
              })
            : t(texts.notKept)}
        </p>
      )}
      <Status as="span" className="sr-only">
        {failure ??
          (current === 'up'
            ? t(texts.uploadingPct, { pct: percentOf(progress) })
            : t(TITLES[current]))}
      </Status>
      {guidance}
    </>
  );
}

function statusOf(index: number, current: number, hasFailed: boolean): StepStatus {
  if (index < current) return 'done';
  if (index > current) return 'waiting';
  return hasFailed ? 'failed' : 'running';
}

interface StepLineProps {
  step: UploadStep;
  status: StepStatus;
  progress: UploadProgress;
}

function StepLine({ step, status, progress }: StepLineProps): ReactNode {
  const t = useT();
  if (status === 'waiting') return null;
  const isDone = status === 'done';
  const { files, total, sent } = progress;
  const size = formatMegabytes(total);

  switch (step) {
    case 'pack':
      return (
        <small>
          {isDone
            ? t(texts.packedFiles, { n: files.toLocaleString('en-US'), size })
            : t(texts.packing)}
        </small>
      );
    case 'up':
      if (isDone) return <small>{size}</small>;
      return (
        <div className="up-sent">
          <progress aria-label={t(texts.uploadProgress)} max={100} value={percentOf(progress)} />
          <small>
            {formatMegabytes(sent)} / {size}
          </small>
        </div>
      );
    case 'proc':
      return <small>{t(isDone ? texts.passed : texts.checking)}</small>;
    case 'imp':
      return isDone ? null : <small>{t(texts.importing)}</small>;
  }
}

/** Tells what to rename, with the whole path to find it by. */
function LongPath({ error: { path, segment, bytes } }: { error: PathTooLongError }) {
  const t = useT();
  const limits = { nameMax: TAR_NAME_MAX, prefixMax: TAR_PREFIX_MAX };
  return (
    <>
      <p className="up-note">{t(texts.pathTooLongHint, { ...limits, bytes, name: segment })}</p>
      <div className="up-path">
        <code>{path}</code>
        <CopyButton size="sm" text={path} label={t(texts.copyPath)} />
      </div>
    </>
  );
}

function percentOf({ sent, total }: UploadProgress): number {
  return total === 0 ? 0 : Math.round((sent / total) * 100);
}

function formatMegabytes(bytes: number): string {
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
