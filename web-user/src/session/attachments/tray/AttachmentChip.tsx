/*
 * Draws one attachment of the tray as a chip with a preview, its name, a line on its state and its
 * buttons. The entry's status picks what is shown: a progress line during the upload, otherwise a
 * short text, and a retry button with an alert after a failure. Progress comes from a store of its
 * own, which the progress line reads by the entry's id, so the chip itself needn't follow it.
 * Retrying and removing are left to the callbacks.
 */
import { lookUp } from '@qd/core/lookUp.ts';
import { useState } from 'react';
import { useStore } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { classNames, formatFileSize, Icon, IconButton, Spinner } from '#kit/ui/index.ts';
import type { UploadProgress } from '../pending/createAttachmentList.ts';
import type { PendingAttachment } from '../pending/pendingAttachment.ts';
import { trayTexts as texts } from './trayTexts.ts';

export interface AttachmentChipProps {
  entry: PendingAttachment;
  progress: UploadProgress;
  isSelected: boolean;
  onRetry: () => void;
  onRemove: () => void;
}

/** A file in the tray: how far it is, and what can be done with it. */
export function AttachmentChip({
  entry,
  progress,
  isSelected,
  onRetry,
  onRemove,
}: AttachmentChipProps) {
  const t = useT();
  const { name } = entry.file;
  const hasFailed = entry.status === 'failed';
  return (
    <div className={classNames('at', isSelected && 'is-sel', hasFailed && 'is-err')}>
      <span className="at-th">
        <Thumbnail entry={entry} />
      </span>
      <span className="at-tx">
        <b className="cut" title={name}>
          {name}
        </b>
        {entry.status === 'uploading' ? (
          <UploadProgressLine
            id={entry.id}
            progress={progress}
            isCopying={entry.isCopied === true}
          />
        ) : (
          <small className="cut">{statusText(entry, t)}</small>
        )}
      </span>
      {hasFailed && (
        <IconButton
          size="sm"
          icon={<Icon name="refresh" size={14} />}
          label={t(texts.retry, { name })}
          data-tip={t(commonWords.retry)}
          onClick={onRetry}
        />
      )}
      <IconButton
        size="sm"
        icon={<Icon name="close" size={14} />}
        label={t(texts.remove, { name })}
        data-tip={t(commonWords.remove)}
        onClick={onRemove}
      />
      {hasFailed && <p role="alert">{entry.error || t(texts.retryFirst)}</p>}
    </div>
  );
}

/**
 * The checks go from the least ready state to the most: a spinner while work is going on, an icon
 * for what is no picture, another for a picture without a usable preview, and last the preview
 * itself.
 */
function Thumbnail({ entry: { kind, status, previewUrl } }: Pick<AttachmentChipProps, 'entry'>) {
  // Holds the address that failed to load, not a mere flag, so that a new preview of the same
  // entry gets its own try.
  const [brokenUrl, setBrokenUrl] = useState('');
  if (status === 'uploading' || status === 'converting') return <Spinner size={14} />;
  if (kind !== 'image') return <Icon name="filecode" />;
  if (!previewUrl || previewUrl === brokenUrl) return <Icon name="attach" />;
  return <img src={previewUrl} alt="" onError={() => setBrokenUrl(previewUrl)} />;
}

/**
 * The order matters: the state of the work comes before facts about the file. A converted file
 * tells its former format rather than its size, even if it is also a local reference.
 */
function statusText({ status, file, attachment, ...entry }: PendingAttachment, t: Translate) {
  if (status === 'converting') return t(texts.converting);
  if (status === 'failed') return t(texts.incomplete);
  if (entry.convertedFrom) return t(texts.converted, { fmt: entry.convertedFrom });
  return attachment?.kind === 'local_file' ? t(texts.localReference) : formatFileSize(file.size);
}

interface UploadProgressLineProps {
  id: number;
  progress: UploadProgress;
  isCopying: boolean;
}

/** The only part of the tray that is drawn anew while a file is on its way. */
function UploadProgressLine({ id, progress, isCopying }: UploadProgressLineProps) {
  const t = useT();
  // Picks this file's ratio alone, from 0 to 1. It is undefined as long as no progress is known,
  // and then there is neither a percentage nor a bar.
  const ratio = useStore(progress, ({ byId }) => lookUp(byId, id));
  function text(): string {
    // Comes before the ratio, so a copy is called a copy even when its progress is known; the bar
    // is still drawn.
    if (isCopying) return t(texts.copying);
    if (ratio === undefined) return t(texts.uploading);
    // 0.426 becomes 43. From 0.995 on it says 100, though the upload may not have ended.
    return t(texts.uploadingAt, { pct: Math.round(ratio * 100) });
  }
  return (
    <>
      <small className="cut">{text()}</small>
      {ratio !== undefined && <i className="at-bar" style={{ scale: `${ratio} 1` }} />}
    </>
  );
}
