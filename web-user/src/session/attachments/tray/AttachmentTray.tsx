import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import type { UploadProgress } from '../pending/createAttachmentList.ts';
import type { PendingAttachment } from '../pending/pendingAttachment.ts';
import { AttachmentChip } from './AttachmentChip.tsx';
import './tray.css';
import { trayTexts as texts } from './trayTexts.ts';

export interface AttachmentTrayProps {
  entries: readonly PendingAttachment[];
  progress: UploadProgress;
  /** The one that the next Backspace removes. */
  selectedId?: number;
  onRetry: (id: number) => void;
  onRemove: (id: number) => void;
  /** Stands first. */
  extra?: ReactNode;
}

/** What goes with the next message. */
export function AttachmentTray({
  entries,
  progress,
  selectedId,
  onRetry,
  onRemove,
  extra,
}: AttachmentTrayProps) {
  const t = useT();
  if (entries.length === 0 && !extra) return null;
  return (
    <div className="cp-tray" role="group" aria-label={t(texts.toSend)}>
      {extra}
      {entries.map((entry) => (
        <AttachmentChip
          key={entry.id}
          entry={entry}
          progress={progress}
          isSelected={entry.id === selectedId}
          onRetry={() => onRetry(entry.id)}
          onRemove={() => onRemove(entry.id)}
        />
      ))}
    </div>
  );
}
