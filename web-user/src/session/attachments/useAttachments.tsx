import type { Attachment } from '@qd/contracts/events.ts';
import {
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
  type ClipboardEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { useFileDrop, useLatest } from '#kit/ui/index.ts';
import { attachmentPolicy, type AttachmentSettings } from './attachmentSettings.ts';
import { joinNotices, notAddedNotice, withoutFolders } from './pending/admission.ts';
import { createAttachmentList, type ReadyAttachments } from './pending/createAttachmentList.ts';
import { AttachmentTray } from './tray/AttachmentTray.tsx';
import { AttachMenu } from './tray/AttachMenu.tsx';
import { screenshotFile } from './tray/screenshotFile.ts';
import { noteSystemDialog } from './tray/systemDialog.ts';
import { trayTexts as texts } from './tray/trayTexts.ts';

/** Notes on previewed pages, which go with the next message as one attachment. */
export interface ComposerAnnotations {
  attachment?: Attachment;
  /** Stands for them in the tray. */
  chip?: ReactNode;
  /** The attachment has gone. */
  onSent: () => void;
}

export interface AttachmentProps {
  /** Without it the composer takes no files. */
  attachments?: AttachmentSettings;
  annotations?: ComposerAnnotations;
  /** Keeps the files of the tray, where they would go with the composer. */
  memory?: { files: readonly File[] };
}

export interface UseAttachmentsOptions extends AttachmentProps {
  sessionId?: string;
  disabled?: boolean;
  /** Files may be dropped on it. */
  box: RefObject<HTMLElement | null>;
  setNotice: (notice: { text: string } | null) => void;
}

export interface ComposerAttachments {
  hasContent: boolean;
  hasFiles: boolean;
  /** Something in the tray isn't ready, so the message can't go yet. */
  isBlocking: boolean;
  /** Files are held over the composer. */
  isOver: boolean;
  tray: ReactNode;
  menu: ReactNode;
  /** Tells whether the key belonged to the tray. */
  onKeyDown: (event: KeyboardEvent<HTMLTextAreaElement>) => boolean;
  onPaste: (event: ClipboardEvent) => void;
  ready: () => ReadyAttachments;
  /** What is ready goes to the page. Returns what to tell the outcome. */
  send: () => (isSent: boolean) => void;
}

/** What a composer sends along with its text, and the ways for files to get there. */
export function useAttachments({
  attachments: settings,
  annotations,
  memory,
  sessionId,
  disabled = false,
  box,
  setNotice,
}: UseAttachmentsOptions): ComposerAttachments {
  const t = useT();
  const policy = attachmentPolicy(settings, disabled);
  const latest = useLatest({ settings, policy });
  // Each session has a list of its own.
  // oxlint-disable-next-line react/exhaustive-deps -- another session begins with an empty one
  const list = useMemo(() => createAttachmentList(() => latest.current), [latest, sessionId]);
  useEffect(() => list.open(), [list]);
  const { entries } = useSyncExternalStore(list.subscribe, list.getState);
  const [selectedId, setSelectedId] = useState<number>();
  const selected = entries.find(({ id }) => id === selectedId);

  const say = (text: string | null) => setNotice(text === null ? null : { text });

  /** Tells whether files may be added at all. */
  function offer(files: readonly File[]): boolean {
    if (policy.on) list.add(files, say);
    else say(notAddedNotice(files, policy));
    return policy.on;
  }

  /** For what comes from outside the page. */
  function take(given: readonly File[], items: DataTransferItemList): boolean {
    const { files, notice } = withoutFolders(given, items);
    if (notice === null || !policy.on) return offer(given);
    say(notice);
    list.add(files, (more) => say(joinNotices([notice, more])));
    return true;
  }

  const { over } = useFileDrop(box, { onFiles: take, disabled: !settings || disabled });

  const hasTakenOver = useRef(false);
  const takeOver = useLatest(() => {
    const files = memory?.files;
    if (!files || hasTakenOver.current || (files.length > 0 && !policy.on)) return;
    hasTakenOver.current = true;
    list.add(files, () => {});
  });
  useEffect(() => takeOver.current(), [takeOver, policy.on]);
  useEffect(
    () =>
      list.subscribe(({ entries: added }) => {
        if (memory) memory.files = added.map(({ source, file }) => source ?? file);
      }),
    [list, memory],
  );

  async function takeScreenshot(): Promise<void> {
    const shot = await settings
      ?.screenshot?.()
      .catch(() => ({ ok: false, reason: 'failed' }) as const);
    if (shot?.ok) list.add([screenshotFile(shot)], say);
    else if (shot?.reason === 'failed') say(t(texts.screenshotFailed));
  }

  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): boolean {
    const { selectionStart, selectionEnd } = event.currentTarget;
    const isAtStart = selectionStart === 0 && selectionEnd === 0;
    const last = entries.at(-1);
    if (event.key === 'Backspace' && isAtStart && last && !isComposing(event.nativeEvent)) {
      if (selected) list.remove(selected.id);
      setSelectedId(selected ? undefined : last.id);
    } else {
      if (selectedId !== undefined) setSelectedId(undefined);
      if (event.key !== 'Escape' || !selected) return false;
    }
    event.preventDefault();
    // Else Escape would also stop the task.
    event.stopPropagation();
    return true;
  }

  return {
    // Those of the composer before this one are taken over once it knows what it may take.
    hasFiles: entries.length > 0 || (memory !== undefined && memory.files.length > 0),
    hasContent: entries.length > 0 || annotations?.attachment !== undefined,
    isBlocking: entries.some(({ status }) => status !== 'done'),
    isOver: over,
    tray: (
      <AttachmentTray
        entries={entries}
        progress={list.progress}
        selectedId={selected?.id}
        onRetry={(id) => list.retry(id, say)}
        onRemove={list.remove}
        extra={annotations?.chip}
      />
    ),
    menu: settings && (
      <AttachMenu
        policy={policy}
        disabled={disabled}
        onFiles={offer}
        onScreenshot={
          settings.screenshot && (() => noteSystemDialog(box.current!, takeScreenshot()))
        }
      />
    ),
    onKeyDown,
    onPaste(event) {
      const { files, items } = event.clipboardData;
      if (settings && files.length > 0 && take([...files], items)) event.preventDefault();
    },
    ready() {
      const { attachments, staged } = list.ready();
      const notes = annotations?.attachment;
      return { attachments: notes ? [...attachments, notes] : attachments, staged };
    },
    send() {
      const settle = list.send();
      const files = memory?.files;
      return (isSent) => {
        settle(isSent);
        // The composer may have gone meanwhile, and its list with it.
        if (isSent && memory) memory.files = memory.files.filter((file) => !files?.includes(file));
        if (isSent && annotations?.attachment) annotations.onSent();
      };
    },
  };
}
