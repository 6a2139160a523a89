/*
 * Draws a changed file as a button with its name, folder and line counts, and below it the patch
 * while the row is open. The row keeps no open state of its own: a click hands the path to
 * `onToggle`, and the owner answers with a new `isOpen`. Since it is memoized, a long list gains
 * from records and callbacks that stay the same objects between renders.
 */
import { lookUp } from '@qd/core/lookUp.ts';
import { memo, useMemo, type ReactNode } from 'react';
import { findInLines } from '#app/find/index.ts';
import { SlotHost } from '#app/slots/index.ts';
import { changeKindTexts, diffLines, LineCount } from '#app/sessions/index.ts';
import { PatchLines } from '#kit/code-view/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Chevron, Icon } from '#kit/ui/index.ts';
import type { ChangedFile } from './changedFiles.ts';
import { changesTexts as texts } from './changesTexts.ts';

export interface ChangedFileRowProps {
  changed: ChangedFile;
  isOpen: boolean;
  onToggle: (path: string) => void;
  /** Other features offer to open the file in a project. */
  projectId: string | undefined;
  /** A sign of whoever changed the file, in place of its icon. */
  source: ((path: string) => ReactNode) | undefined;
}

/** A changed file, which opens to its patch. */
export const ChangedFileRow = memo(function ChangedFileRow(props: ChangedFileRowProps) {
  const { changed, isOpen, onToggle, projectId, source } = props;
  const t = useT();
  const { file, name, folder, add, del } = changed;
  const { path, status } = file;
  // Of what has no lines, such as an image, there is no count to tell.
  const word = add + del === 0 ? lookUp(changeKindTexts, status) : undefined;
  return (
    <>
      <div className="chg-line">
        <button
          type="button"
          className="ch-row"
          aria-expanded={isOpen}
          title={path}
          onClick={() => onToggle(path)}
        >
          {source?.(path) ?? <Icon name="filecode" />}
          <b className="cut" aria-hidden>
            {name}
          </b>
          <small className="cut" aria-hidden>
            {folder}
          </small>
          <span className="sr-only">{path}</span>
          {word ? (
            <small className="chg-word">{t(word)}</small>
          ) : (
            <span className="num">
              <LineCount add={add} del={del} />
            </span>
          )}
          <Chevron dir="right" open={isOpen} />
        </button>
        {projectId && <OpenIn projectId={projectId} path={path} />}
      </div>
      {isOpen && <Patch patch={file.patch} label={t(texts.diffOf, { path })} />}
    </>
  );
});

/**
 * The slot's props are memoized, so that whatever fills the slot gets the same object until the
 * project or the path changes.
 */
function OpenIn({ projectId, path }: { projectId: string; path: string }) {
  return (
    <SlotHost
      name="files.openInProject"
      props={useMemo(() => ({ projectId, path }), [projectId, path])}
    />
  );
}

function Patch({ patch, label }: { patch: string | undefined; label: string }) {
  const t = useT();
  // A closed row has no `Patch`, so the text is split into lines only on opening, and again after
  // closing and reopening.
  const lines = useMemo(() => diffLines(patch), [patch]);
  // An image that was added with an empty patch ends here, as does anything else that yields no
  // lines.
  if (lines.length === 0) return <p className="chg-none">{t(texts.noTextDiff)}</p>;
  return <PatchLines label={label} lines={lines} over={findInLines} />;
}
