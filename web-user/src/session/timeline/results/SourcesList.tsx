import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { useT } from '#kit/text/useT.ts';
import { RowIcon } from '#kit/ui/index.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import './results.css';
import type { SourceView } from './sourceView.ts';

export interface SourcesListProps {
  sources: readonly SourceView[];
  onOpenFile?: (path: string) => void;
}

/** What an answer rests on. */
export function SourcesList({ sources, onOpenFile }: SourcesListProps) {
  const t = useT();
  return (
    <ul className="ar-files" aria-label={t(texts.sources)}>
      {sources.map((source, index) => {
        const { isFile, url, title } = source;
        const place = source.place || (isFile && t(texts.projectRoot));
        const content = (
          <>
            <SourceIcon source={source} />
            <b className="cut">{title}</b>
            <small className="cut">{place}</small>
          </>
        );
        return (
          <li key={index}>
            {isFile ? (
              <button
                type="button"
                className="ch-row"
                aria-label={t(texts.openPath, { path: `${title} · ${place}` })}
                disabled={!onOpenFile}
                onClick={() => onOpenFile?.(url)}
              >
                {content}
              </button>
            ) : (
              <ExternalLink className="ch-row" href={url} data-tip={url}>
                {content}
                <RowIcon name="ext" />
              </ExternalLink>
            )}
          </li>
        );
      })}
    </ul>
  );
}

export function SourceIcon({ source: { letter } }: { source: SourceView }) {
  return (
    <i className="ar-so" aria-hidden>
      {letter}
    </i>
  );
}
