/*
 * Lists the pending attachments as chips, after whatever the caller puts first, and announces new
 * ones by name. It keeps no copy of the entries, just the highest id announced so far, and passes
 * a chip's clicks on with its id.
 */
import { useEffect, useRef, type ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { announce } from '#kit/ui/index.ts';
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
  // Entries that are there at the first drawing count as known and aren't announced. With none, -1
  // lets an id of 0 count as new.
  const lastId = useRef(entries.at(-1)?.id ?? -1);
  useEffect(() => {
    // Relies on ids that grow along the list: with 4 as the last, entries 3, 4, 5 announce 5.
    // Removing an entry doesn't lower the mark, so nothing is announced twice.
    const added = entries.filter(({ id }) => id > lastId.current);
    for (const { file } of added) announce(t(texts.attached, { name: file.name }));
    lastId.current = added.at(-1)?.id ?? lastId.current;
  }, [t, entries]);

  // Must stay below the hooks, which have to run in every drawing.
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
