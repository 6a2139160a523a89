/*
 * Shows an attachment as a picture, a PDF, Markdown or highlighted source, or says why it can't.
 * The kind comes from the name and content type, and without one nothing is fetched. Otherwise
 * `usePreview` asks for an address, loads the file from there, and reports a state that
 * `PreviewBody` turns into elements. The hook also owns the object URLs of what it loaded, and
 * revokes them when the file changes or the panel goes away.
 */
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { findInLines, FindableText } from '#app/find/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import {
  codeLanguageOf,
  fileIconName,
  filePreviewKind,
  SourceLines,
  type FilePreviewKind,
} from '#kit/code-view/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { formatFileSize, Icon, IconButton, Spinner, Status, useLatest } from '#kit/ui/index.ts';
import { LazyMarkdown } from '../document/LazyMarkdown.tsx';
import type { FocusFile } from '../session-drawer/index.ts';
import { attachmentAddress } from './attachmentAddress.ts';
import './attachmentPreview.css';
import { attachmentPreviewTexts as texts } from './attachmentPreviewTexts.ts';
import { loadPreview, type LoadedPreview } from './loadPreview.ts';

export interface AttachmentPreviewProps {
  sessionId: string;
  attachment: NonNullable<FocusFile['att']>;
}

/** A file that was sent with a message. What can't be shown can still be downloaded. */
export function AttachmentPreview({ sessionId, attachment }: AttachmentPreviewProps) {
  const t = useT();
  const { api } = useAppServices();
  const { openExternal } = usePlatform();
  const { ref, name, contentType, size } = attachment;
  const kind = filePreviewKind(name, contentType);

  // Asks for a new address at each press, since one is good only for a while.
  function download(): void {
    // Without an address nothing opens, and the button can be pressed again.
    attachmentAddress(api, sessionId, ref).then(openExternal, () => {});
  }

  return (
    <section className="atp" aria-label={name}>
      <header>
        <Icon name={fileIconName(name, contentType)} />
        <b className="cut">{name}</b>
        <IconButton icon="download" label={t(commonWords.download)} onClick={download} />
      </header>
      <small>
        {name} <span className="num">{formatFileSize(size)}</span>
      </small>
      {kind ? (
        <PreviewBody sessionId={sessionId} attachment={attachment} kind={kind} />
      ) : (
        <p className="atp-note">{t(texts.unsupported)}</p>
      )}
    </section>
  );
}

interface PreviewBodyProps extends AttachmentPreviewProps {
  kind: FilePreviewKind;
}

function PreviewBody({ sessionId, attachment, kind }: PreviewBodyProps) {
  const t = useT();
  const { highlighter } = useAppServices();
  const { name } = attachment;
  const preview = usePreview(sessionId, attachment, kind);

  if (preview === 'loading') {
    return (
      <div className="atp-note">
        <Spinner label={t(texts.loading)} />
      </div>
    );
  }
  if (preview === 'failed') {
    return (
      <Status className="atp-note">
        <b>{t(texts.fallback)}</b>
        {t(texts.fallbackHint)}
      </Status>
    );
  }
  // Previews with a `url` are shown by the browser itself; the others carry decoded text.
  if ('url' in preview) {
    if (preview.kind === 'pdf') return <iframe src={preview.url} title={name} />;
    return (
      <div className="atp-image">
        <img src={preview.url} alt={name} />
      </div>
    );
  }

  const { text, isTruncated } = preview;
  // Compares with `undefined` because an empty file has the text `''`, which is still shown as
  // text.
  if (text === undefined) return <p className="atp-note">{t(texts.binary)}</p>;
  return (
    <>
      {isTruncated && <p className="atp-cut">{t(texts.largeNote)}</p>}
      {preview.kind === 'markdown' ? (
        <FindableText className="atp-text" label={name}>
          <LazyMarkdown text={text} />
        </FindableText>
      ) : (
        <SourceLines
          label={name}
          text={text}
          lang={codeLanguageOf(name)}
          highlighter={highlighter}
          over={findInLines}
        />
      )}
    </>
  );
}

/** Loads the file. When that fails, the system's browser gets it, which downloads what it can't show. */
function usePreview(
  sessionId: string,
  { ref, contentType }: PreviewBodyProps['attachment'],
  kind: FilePreviewKind,
): LoadedPreview | 'loading' | 'failed' {
  const { api } = useAppServices();
  const { openExternal } = usePlatform();
  // Read through a ref, so that a new `openExternal` function doesn't restart the effect and load
  // the file again.
  const latestOpen = useLatest(openExternal);
  const [preview, setPreview] = useState<LoadedPreview | 'loading' | 'failed'>('loading');

  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    // Shared with the cleanup, which can release only what has arrived by then.
    let loaded: LoadedPreview | undefined;
    let address = '';

    async function load(): Promise<void> {
      address = await attachmentAddress(api, sessionId, ref);
      if (signal.aborted) return;
      loaded = await loadPreview(address, kind, contentType, signal);
      // The cleanup has already run and found nothing to release, so a file that arrives after it
      // is released here.
      if (signal.aborted) release(loaded);
      else setPreview(loaded);
    }
    load().catch(() => {
      if (signal.aborted) return;
      setPreview('failed');
      // Still empty when asking for the address was what failed; then there is nothing to open.
      if (address) latestOpen.current(address);
    });
    return () => {
      controller.abort();
      release(loaded);
      // Keeps the next file from starting with the old preview, whose URL has just been revoked.
      setPreview('loading');
    };
  }, [api, sessionId, ref, contentType, kind, latestOpen]);

  return preview;
}

/**
 * Does nothing for text, or when no file had arrived.
 */
function release(preview: LoadedPreview | undefined): void {
  if (preview && 'url' in preview) URL.revokeObjectURL(preview.url);
}
