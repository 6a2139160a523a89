/*
 * Draws a project's folders, or the matches of a search, as one flat list of rows of equal height,
 * of which the virtualizer keeps only those near the view in the page. Open folders and the choice
 * of a file belong to the parent, which hears of them through callbacks; the component itself
 * holds only the path that last had the focus. A key press is turned into an action by keyAction:
 * either the parent toggles a folder, or the focus moves. Moving takes two steps, since the target
 * may not be in the page yet: the state changes first, which brings the row in, and a layout
 * effect then focuses it.
 */
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import type { TextPair } from '@qd/core/text.ts';
import { defaultRangeExtractor, useVirtualizer, type Range } from '@tanstack/react-virtual';
import {
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
} from 'react';
import { deviceUnavailableReason } from '#app/services/deviceUnavailable.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { fileIconName } from '#kit/code-view/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Chevron, Icon, Spinner, useCoarsePointer } from '#kit/ui/index.ts';
import './fileTree.css';
import type { Folders } from './folderTree.ts';
import { foldersAbove, treeRows, type TreeRow } from './treeRows.ts';

const texts = {
  loading: { zh: '加载', en: 'Loading' },
  failed: { zh: '读取失败：{error}', en: 'Couldn’t load: {error}' },
  cut: { zh: '只显示前 {n} 项', en: 'Showing the first {n}' },
} satisfies Record<string, TextPair>;

const ROW_HEIGHT = 26;
const FINGER_ROW_HEIGHT = 36;
const OVERSCAN = 20;
/** The usual size of the view, until it has been measured. */
const FIRST_VIEW = { width: 0, height: 600 };

export interface FileTreeProps {
  label: string;
  folders: Folders;
  isOpen: (path: string) => boolean;
  /** Shown in place of the tree, each with its folder. */
  matches?: readonly ProjectFileEntry[];
  /** The path that is looked at. */
  selected: string | undefined;
  /** Another record scrolls to its path as soon as that has a row. */
  reveal?: { readonly path: string };
  onToggle: (folder: string) => void;
  /** Reads again what couldn't be read. */
  onRetry?: () => void;
  /** A file or folder was clicked. A folder is toggled besides. */
  onChoose?: (entry: ProjectFileEntry) => void;
  /** Stands at the end of the row. */
  mark?: (entry: ProjectFileEntry) => ReactNode;
}

/**
 * A project's files as a tree. Only the rows around the view are in the page, so that thousands cost
 * no more than ten. The arrow keys walk through it as in any other tree.
 */
export function FileTree(props: FileTreeProps) {
  const { label, folders, isOpen, matches, selected, reveal, onToggle, onChoose } = props;
  const box = useRef<HTMLDivElement>(null);
  // Matches become rows of depth 0 without an open state, so they get file icons and can't be
  // toggled with the arrow keys. An empty list of matches still replaces the tree; only undefined
  // shows it.
  const rows = useMemo(
    () =>
      matches?.map((entry): TreeRow => ({ kind: 'entry', entry, depth: 0 })) ??
      treeRows(folders, isOpen),
    [matches, folders, isOpen],
  );
  const [focused, setFocused] = useState<string>();
  // The Tab key leads to the row that last had the focus, else to the selected one, else to the
  // first. If the focused file lies in a folder that was closed since, its index is -1 and the
  // selected row takes over.
  const stops = [focused, selected].map((path) => indexOfPath(rows, path));
  const tabStop = stops.find((index) => index !== -1) ?? 0;
  const height = useCoarsePointer() ? FINGER_ROW_HEIGHT : ROW_HEIGHT;

  // oxlint-disable-next-line react/incompatible-library -- nothing memoizes what this hook returns
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => box.current,
    estimateSize: () => height,
    overscan: OVERSCAN,
    initialRect: FIRST_VIEW,
    // The row that the Tab key leads to stays in the page wherever the user scrolls.
    rangeExtractor: useCallback((range: Range) => withIndex(range, tabStop), [tabStop]),
  });

  // The request that was last scrolled to, compared as a record and not by its path. Without it,
  // each change of the rows would pull the view back to that path.
  const revealed = useRef<FileTreeProps['reveal']>(undefined);
  useEffect(() => {
    const index = indexOfPath(rows, reveal?.path);
    // A path whose folder isn't read or open yet has no row. The request then stays pending, and
    // the effect tries again when the rows change.
    if (revealed.current === reveal || index === -1) return;
    revealed.current = reveal;
    virtualizer.scrollToIndex(index, { align: 'auto' });
  }, [rows, reveal, virtualizer]);

  // Set only by a key that moves the focus, so that a focus that came by click or Tab isn't set a
  // second time.
  const movedTo = useRef<string>(undefined);
  // Runs after the render in which the new tab stop has brought its row into the page, and before
  // the browser paints. Focusing straight from the key handler would miss a row that is far
  // outside the view.
  useLayoutEffect(() => {
    if (movedTo.current === undefined) return;
    // A path may hold quotes or backslashes, which would end or change the attribute selector.
    const path = CSS.escape(movedTo.current);
    movedTo.current = undefined;
    box.current?.querySelector<HTMLElement>(`[data-path="${path}"]`)?.focus();
  }, [focused]);

  function moveByKey(event: KeyboardEvent): void {
    const action = keyAction(rows, tabStop, event.key);
    if (!action) return;
    // Keeps the arrows, Home and End from scrolling the box as well. A key without an action keeps
    // its usual effect, so Enter still clicks the row's button.
    event.preventDefault();
    if ('toggle' in action) {
      onToggle(action.toggle);
      return;
    }
    // Has to be set before the state, as the layout effect of the coming render reads it.
    movedTo.current = action.focus;
    setFocused(action.focus);
  }

  return (
    <div ref={box} className="ft" role="tree" aria-label={label} onKeyDown={moveByKey}>
      <div style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualIndexes().map((index) => {
          const row = rows[index];
          if (!row) return null;
          // Rows are placed by their index alone: with a height of 26, row 10 stands at 260 px.
          // This fits the total height only as long as every row, notes included, has the height
          // given to estimateSize.
          const style = { '--ft-depth': row.depth, top: index * height, height } as CSSProperties;
          if (row.kind !== 'entry') {
            // The slash keeps the key of a note apart from that of its folder's own row: "src/"
            // beside "src".
            return (
              <FolderNote key={`${row.folder}/`} row={row} style={style} onRetry={props.onRetry} />
            );
          }
          const { entry } = row;
          return (
            <button
              key={entry.path}
              type="button"
              role="treeitem"
              aria-level={row.depth + 1}
              aria-expanded={row.isOpen}
              aria-selected={entry.path === selected}
              data-path={entry.path}
              style={style}
              tabIndex={index === tabStop ? 0 : -1}
              title={entry.name}
              onFocus={() => setFocused(entry.path)}
              onClick={() => {
                // The folder is toggled before the parent hears that it was chosen. The order
                // matters to a parent that changes the same state in both callbacks.
                if (entry.type === 'dir') onToggle(entry.path);
                onChoose?.(entry);
              }}
            >
              {row.isOpen === undefined ? (
                <Icon name={fileIconName(entry.name)} size={14} />
              ) : (
                <>
                  <Chevron dir="right" size={12} open={row.isOpen} />
                  <Icon name={row.isOpen ? 'folder-open' : 'folder'} size={14} />
                </>
              )}
              <span className="cut">{entry.name}</span>
              {matches && <small className="cut">{foldersAbove(entry.path).at(-1)}</small>}
              {props.mark?.(entry)}
            </button>
          );
        })}
      </div>
    </div>
  );
}

interface FolderNoteProps extends Pick<FileTreeProps, 'onRetry'> {
  row: Exclude<TreeRow, { kind: 'entry' }>;
  style: CSSProperties;
}

/** In place of a folder's content, or of the rest of it. */
function FolderNote({ row, style, onRetry }: FolderNoteProps) {
  const t = useT();
  if (row.kind === 'loading') {
    return (
      <p style={style}>
        <Spinner size={12} label={t(texts.loading)} />
      </p>
    );
  }
  // The count comes with the row and says how many entries are shown, not how many there are.
  if (row.kind === 'cut') return <p style={style}>{t(texts.cut, { n: row.count })}</p>;
  // An unavailable device has a title of its own, which goes before the general text of the error.
  const error = deviceUnavailableReason(row.error)?.title ?? uiErrorText(row.error);
  const text = t(texts.failed, { error });
  return (
    <p style={style}>
      <span className="cut" title={text}>
        {text}
      </span>
      {onRetry && (
        <Button variant="ghost" size="sm" onClick={onRetry}>
          {t(commonWords.retry)}
        </Button>
      )}
    </p>
  );
}

/**
 * Gives -1 for no path and for one without a row. Notes are passed over, though they belong to a
 * folder with a path.
 */
function indexOfPath(rows: readonly TreeRow[], path: string | undefined): number {
  if (path === undefined) return -1;
  return rows.findIndex((row) => row.kind === 'entry' && row.entry.path === path);
}

/**
 * Adds one row to those around the view. With rows 40 to 80 in the page and the tab stop at 3, the
 * result is 3, 40, …, 80.
 */
function withIndex(range: Range, index: number): number[] {
  const around = defaultRangeExtractor(range);
  // In an empty tree the tab stop is 0 and so is the count, so nothing is added.
  if (index >= range.count || around.includes(index)) return around;
  // Sorted by number, so that the buttons stand in the page in the order of the rows. The default
  // order compares text and would put 10 before 9.
  return [...around, index].toSorted((a, b) => a - b);
}

type KeyAction = { focus: string } | { toggle: string };

/** What a key does in the row with that index. */
function keyAction(rows: readonly TreeRow[], index: number, key: string): KeyAction | undefined {
  const row = rows[index];
  // There is nothing to do in an empty tree, or where a note stands at the index.
  if (row?.kind !== 'entry') return undefined;
  // Skips notes, which can't take the focus. Without an entry among the candidates the key has no
  // action.
  const focusFirst = (candidates: readonly TreeRow[]): KeyAction | undefined => {
    const found = candidates.find((candidate) => candidate.kind === 'entry');
    return found && { focus: found.entry.path };
  };
  // Nearest row first, so that the first hit is the closest one.
  const above = () => rows.slice(0, index).toReversed();
  const below = () => rows.slice(index + 1);
  switch (key) {
    case 'ArrowDown':
      return focusFirst(below());
    case 'ArrowUp':
      return focusFirst(above());
    case 'Home':
      return focusFirst(rows);
    case 'End':
      return focusFirst(rows.toReversed());
    case 'ArrowRight':
      // Right opens a closed folder and leaves the focus on it; a second press steps inside. For a
      // file isOpen is undefined, and the key does nothing.
      if (row.isOpen === false) return { toggle: row.entry.path };
      // Only the very next row is tried. While a note about loading stands there, the focus stays
      // instead of jumping past it to a row outside the folder.
      return row.isOpen ? focusFirst(below().slice(0, 1)) : undefined;
    case 'ArrowLeft':
      if (row.isOpen) return { toggle: row.entry.path };
      // The nearest row above with a smaller depth is the parent. From a file at depth 2 under
      // rows of depth 2, 1 and 0, the one of depth 1 is taken. At depth 0 there is none.
      return focusFirst(above().filter(({ depth }) => depth < row.depth));
    default:
      return undefined;
  }
}
