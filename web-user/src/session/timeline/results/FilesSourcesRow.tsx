import type { TurnSource } from '@qd/core/domain/fold/timelineItem.ts';
import { useMemo, useState, type ReactNode } from 'react';
import { LineCount } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { RowIcon } from '#kit/ui/index.ts';
import { sumCounts, type CountedDiff } from '../diffCounts.ts';
import { Disclosure } from '../rows/Disclosure.tsx';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { ChangedFileList } from './ChangedFileList.tsx';
import './results.css';
import { SourceIcon, SourcesList } from './SourcesList.tsx';
import { sourceView } from './sourceView.ts';

export interface FilesSourcesRowProps {
  files: readonly CountedDiff[];
  sources: readonly TurnSource[];
  onOpenFile?: (path: string) => void;
  onOpenChange?: (path: string) => void;
  /** The turn has just ended. */
  enter?: boolean;
}

const SHOWN_ICONS = 3;

/** What a turn changed and what its answer rests on, in two words that open the lists. */
export function FilesSourcesRow(props: FilesSourcesRowProps) {
  const { files, sources, onOpenFile, onOpenChange, enter } = props;
  const t = useT();
  const [showsFiles, setShowsFiles] = useState(false);
  const [showsSources, setShowsSources] = useState(false);
  const views = useMemo(() => sources.map(sourceView), [sources]);
  if (files.length === 0 && views.length === 0) return null;

  return (
    <>
      <div className="ar-fs">
        {files.length > 0 && (
          <ListButton open={showsFiles} onToggle={setShowsFiles}>
            <RowIcon name="file" />
            <span>{t(texts.filesChanged, { n: files.length })}</span>
            <span className="num">
              <LineCount {...sumCounts(files)} />
            </span>
          </ListButton>
        )}
        {views.length > 0 && (
          <ListButton open={showsSources} onToggle={setShowsSources}>
            <span className="ar-sos">
              {views.slice(0, SHOWN_ICONS).map((source, index) => (
                <SourceIcon key={index} source={source} />
              ))}
            </span>
            <span>{t(texts.sourcesCount, { n: views.length })}</span>
          </ListButton>
        )}
      </div>
      <Disclosure open={showsFiles}>
        <ChangedFileList files={files} onOpen={onOpenChange} enter={enter} />
      </Disclosure>
      <Disclosure open={showsSources}>
        <SourcesList sources={views} onOpenFile={onOpenFile} />
      </Disclosure>
    </>
  );
}

interface ListButtonProps {
  open: boolean;
  onToggle: (open: boolean) => void;
  children: ReactNode;
}

function ListButton({ open, onToggle, children }: ListButtonProps) {
  return (
    <button type="button" aria-expanded={open} onClick={() => onToggle(!open)}>
      {children}
      <RowIcon name="chev" className="ar-cv" />
    </button>
  );
}
