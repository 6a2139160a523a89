/*
 * Draws one file of a message as a chip. A file held by the session becomes a button: a click
 * offers it to the preview first and, if that is absent or declines, asks for an address and opens
 * it through the platform. Other files are plain text with a name and a note. The button's state
 * of idle, busy or failed picks its icon, and a failure replaces the size with a text that invites
 * another click.
 */
import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { fileIconName, filePreviewKind } from '#kit/code-view/index.ts';
import { useT } from '#kit/text/useT.ts';
import { formatFileSize, Icon, type IconName } from '#kit/ui/index.ts';
import { attachmentAddress, isSessionAttachment } from '#panel/attachment-preview/index.ts';
import '../tray/tray.css';
import { sentTexts as texts } from './sentTexts.ts';

/** Shows the file beside the chat, or tells that it can't. */
export type OpenFilePreview = (attachment: AttachmentView) => boolean;

export interface FileAttachmentChipProps {
  sessionId: string | undefined;
  attachment: AttachmentView;
  onPreview?: OpenFilePreview;
}

/** A file of a message: to look at, to download, or only named when it lies on some computer. */
export function FileAttachmentChip({ sessionId, attachment, onPreview }: FileAttachmentChipProps) {
  const t = useT();
  const { api } = useAppServices();
  const { openExternal } = usePlatform();
  const [state, setState] = useState<'idle' | 'busy' | 'failed'>('idle');
  const { id, kind, size, contentType } = attachment;
  const isLocal = kind === 'local_file';
  // A local file without a name takes the last part of its path, so /home/lin/report.pdf gives
  // report.pdf. If that is empty too, the general word for a file stands in.
  const name = attachment.name || (isLocal && id.split('/').at(-1)) || t(texts.file);
  const fileIcon = fileIconName(name, contentType);

  if (kind !== 'attached_file' || !isSessionAttachment(id) || !sessionId) {
    return (
      <span className="at" title={isLocal ? id : undefined}>
        <Face icon={fileIcon} name={name}>
          {isLocal ? t(texts.localFile) : formatFileSize(size)}
        </Face>
      </span>
    );
  }

  // Holds the callback only when this type of file can be previewed, so the label below says
  // preview or download to match what a click tries first.
  const preview = filePreviewKind(name, contentType) && onPreview;
  async function open(): Promise<void> {
    // A click while an address is being fetched does nothing. A preview that returns false falls
    // through to the download.
    if (state === 'busy' || preview?.(attachment)) return;
    setState('busy');
    try {
      openExternal(await attachmentAddress(api, sessionId, id));
      setState('idle');
    } catch {
      // The chip itself says so, and tries again.
      setState('failed');
    }
  }
  const action = t(preview ? texts.previewFile : texts.download, { name });
  const note = state === 'failed' ? t(texts.downloadFailed) : formatFileSize(size);
  const icons = { idle: fileIcon, busy: 'spin', failed: 'warnline' } as const;
  return (
    <button
      type="button"
      className="at"
      aria-label={[action, note].filter(Boolean).join(' · ')}
      aria-busy={state === 'busy'}
      onClick={() => void open()}
    >
      <Face icon={icons[state]} name={name}>
        {note}
      </Face>
    </button>
  );
}

function Face({ icon, name, children }: { icon: IconName; name: string; children: ReactNode }) {
  return (
    <>
      <span className="at-th">
        <Icon name={icon} />
      </span>
      <span className="at-tx">
        <b className="cut">{name}</b>
        <small className="cut">{children}</small>
      </span>
    </>
  );
}
