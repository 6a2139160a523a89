import type { TextPair } from '@qd/core/text.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { findInLines, FindableText } from '#app/find/index.ts';
import { codeLanguageOf, SourceLines } from '#kit/code-view/index.ts';
import { useT } from '#kit/text/useT.ts';
import { SegmentedControl } from '#kit/ui/index.ts';
import { LazyMarkdown } from '../document/LazyMarkdown.tsx';
import { LinkedFileContext, linkedPath } from '../document/linkedFiles.ts';
import './fileBody.css';
import type { OpenedFile } from './openedFile.ts';

const texts = {
  viewMode: { zh: '显示方式', en: 'View' },
  preview: { zh: '预览', en: 'Preview' },
  source: { zh: '源码', en: 'Source' },
} satisfies Record<string, TextPair>;

/** A longer document keeps the page busy for too long to be drawn unasked. */
const MAX_UNASKED_PREVIEW = 100 * 1024;

export type FileMode = 'preview' | 'source';

/** How a file is shown: as the user has chosen, and before that as a document if it is a short one. */
export function useFileMode(file: OpenedFile | undefined): [FileMode, (mode: FileMode) => void] {
  const [chosen, setChosen] = useState<FileMode>();
  const isLong = file?.kind === 'text' && file.text.length > MAX_UNASKED_PREVIEW;
  return [chosen ?? (isLong ? 'source' : 'preview'), setChosen];
}

export interface FileModeSwitchProps {
  file: OpenedFile | undefined;
  mode: FileMode;
  onChange: (mode: FileMode) => void;
}

/** For a document, which has a source as well. Nothing for other files. */
export function FileModeSwitch({ file, mode, onChange }: FileModeSwitchProps) {
  const t = useT();
  if (file?.kind !== 'text' || !file.isMarkdown) return null;
  return (
    <SegmentedControl
      label={t(texts.viewMode)}
      value={mode}
      options={[
        { value: 'preview', label: t(texts.preview) },
        { value: 'source', label: t(texts.source) },
      ]}
      onChange={onChange}
    />
  );
}

export interface FileBodyProps {
  path: string;
  file: OpenedFile;
  mode: FileMode;
  /** What stands above a file that was cut, and in place of one that can't be shown. */
  notes: { readonly cut: TextPair; readonly binary: TextPair };
  /** Opens another file of the project, to which a document links. */
  onOpenFile: (path: string) => void;
}

/** What is in a file: an image, a document, or source code of any length. */
export function FileBody({ path, file, mode, notes, onOpenFile }: FileBodyProps) {
  const t = useT();
  return (
    <div className="fb">
      {file.isTruncated && <p className="fb-cut">{t(notes.cut)}</p>}
      {file.kind === 'binary' ? (
        <p className="fb-none">{t(notes.binary)}</p>
      ) : (
        <Content path={path} file={file} mode={mode} onOpenFile={onOpenFile} />
      )}
    </div>
  );
}

interface ContentProps extends Pick<FileBodyProps, 'path' | 'mode' | 'onOpenFile'> {
  file: Exclude<OpenedFile, { kind: 'binary' }>;
}

function Content({ path, file, mode, onOpenFile }: ContentProps) {
  const { highlighter } = useAppServices();
  const openLinked = useMemo(
    () => (address: string) => onOpenFile(linkedPath(path, address)),
    [path, onOpenFile],
  );
  if (file.kind === 'image') {
    return (
      <div className="fb-image">
        <img src={file.url} alt={path} />
      </div>
    );
  }
  if (file.isMarkdown && mode === 'preview') {
    return (
      <FindableText className="fb-doc" label={path}>
        <LinkedFileContext value={openLinked}>
          <LazyMarkdown text={file.text} />
        </LinkedFileContext>
      </FindableText>
    );
  }
  const lang = file.isMarkdown ? 'markdown' : codeLanguageOf(path);
  return (
    <SourceLines
      label={path}
      text={file.text}
      lang={lang}
      highlighter={highlighter}
      over={findInLines}
    />
  );
}
