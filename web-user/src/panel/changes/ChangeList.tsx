import { defaultRangeExtractor, useVirtualizer, type Range } from '@tanstack/react-virtual';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { ChangedFile } from './changedFiles.ts';
import { ChangedFileRow, type ChangedFileRowProps } from './ChangedFileRow.tsx';

/** Of a closed row. */
const ROW_HEIGHT = 32;
const OVERSCAN = 10;
/** The usual size of the view, until it has been measured. */
const FIRST_VIEW = { width: 0, height: 600 };

export interface ChangeListProps extends Pick<
  ChangedFileRowProps,
  'onToggle' | 'projectId' | 'source'
> {
  label: string;
  files: readonly ChangedFile[];
  /** The paths whose patches are open. */
  opened: ReadonlySet<string>;
  /** Another record scrolls to its path. */
  reveal: { readonly path: string } | undefined;
}

/** The changed files. Of a long list, only the rows around the view are in the page. */
export function ChangeList({ label, files, opened, reveal, ...row }: ChangeListProps) {
  const box = useRef<HTMLDivElement>(null);
  const [focused, setFocused] = useState<string>();
  const pathAt = useCallback((index: number) => files[index]?.file.path ?? index, [files]);

  // oxlint-disable-next-line react/incompatible-library -- nothing memoizes what this hook returns
  const virtualizer = useVirtualizer({
    count: files.length,
    getScrollElement: () => box.current,
    getItemKey: pathAt,
    estimateSize: () => ROW_HEIGHT,
    overscan: OVERSCAN,
    initialRect: FIRST_VIEW,
    // The focus stays where it is, and an open patch where it was scrolled to.
    rangeExtractor: useCallback(
      (range: Range) => {
        const indexes = new Set(defaultRangeExtractor(range));
        files.forEach(({ file: { path } }, index) => {
          if (path === focused || opened.has(path)) indexes.add(index);
        });
        return [...indexes].toSorted((a, b) => a - b);
      },
      [files, opened, focused],
    ),
  });

  useEffect(() => {
    const index = files.findIndex(({ file }) => file.path === reveal?.path);
    if (index !== -1) virtualizer.scrollToIndex(index, { align: 'start' });
    // oxlint-disable-next-line react/exhaustive-deps -- once for each record, not for each new list
  }, [reveal, virtualizer]);

  return (
    <div ref={box} className="chg-list">
      <ul aria-label={label} style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, key, start }) => {
          const changed = files[index];
          if (!changed) return null;
          const { path } = changed.file;
          return (
            <li
              key={key}
              ref={virtualizer.measureElement}
              data-index={index}
              data-path={path}
              style={{ top: start }}
              onFocus={() => setFocused(path)}
            >
              <ChangedFileRow changed={changed} isOpen={opened.has(path)} {...row} />
            </li>
          );
        })}
      </ul>
    </div>
  );
}
