import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { diffLines, LineCount } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { showInTopLayer } from '#kit/ui/index.ts';
import type { CountedDiff } from '../diffCounts.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import './DiffPreview.css';
import { placePreview, type PreviewPlace } from './placePreview.ts';

const MAX_LINES = 14;
const MARKERS = { add: '+', del: '−', ctx: ' ' };

export interface DiffPreviewProps {
  id: string;
  file: CountedDiff;
  anchor: Element;
}

/** The first changed lines of a file, beside its name. */
export function DiffPreview({ id, file, anchor }: DiffPreviewProps) {
  const t = useT();
  const box = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<PreviewPlace>();
  const lines = useMemo(() => changedLines(file.diff.patch), [file]);

  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    showInTopLayer(element);
    const size = { width: element.offsetWidth, height: element.offsetHeight };
    const viewport = { width: innerWidth, height: innerHeight };
    setPlace(placePreview(anchor.getBoundingClientRect(), size, viewport));
  }, [anchor, file]);

  const { side, ...position } = place ?? {};
  return createPortal(
    <div
      ref={box}
      id={id}
      className="ar-pv"
      role="tooltip"
      data-side={side}
      style={{ ...position, visibility: place ? undefined : 'hidden' }}
    >
      <header>
        <span className="cut">{file.diff.path}</span>
        <span className="num">
          <LineCount {...file} />
        </span>
      </header>
      <div className="ar-pv-l">
        {lines.slice(0, MAX_LINES).map(({ kind, text }, index) => (
          <div key={index} className={kind}>
            {MARKERS[kind] + text.slice(1)}
          </div>
        ))}
      </div>
      {lines.length > MAX_LINES && <p>{t(texts.moreLines, { n: lines.length - MAX_LINES })}</p>}
    </div>,
    document.body,
  );
}

function changedLines(patch: string) {
  return diffLines(patch).flatMap(({ kind, text }) =>
    kind === 'meta' || kind === 'hunk' ? [] : [{ kind, text }],
  );
}
