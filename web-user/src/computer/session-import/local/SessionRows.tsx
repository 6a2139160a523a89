import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { defaultRangeExtractor, useVirtualizer, type Range } from '@tanstack/react-virtual';
import { useCallback, useMemo, useRef, useState, type RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { GroupCheckbox, type GroupCheckboxProps } from './GroupCheckbox.tsx';
import { LocalSessionRow, type ImportJob, type LocalSessionRowProps } from './LocalSessionRow.tsx';
import { localTexts as texts } from './localTexts.ts';
import { groupByFolder, type SessionFolder } from './sessionFolders.ts';
import { useFitListHeight } from './useFitListHeight.ts';

const ROW_HEIGHT = 34;
const OVERSCAN = 10;
/** The usual size of the view, until it has been measured. */
const FIRST_VIEW = { width: 0, height: 600 };

export interface SessionRowsProps
  extends
    Pick<LocalSessionRowProps, 'maxBytes' | 'disabled' | 'onSelect'>,
    Pick<GroupCheckboxProps, 'sessions' | 'selected'> {
  jobs: ReadonlyMap<string, ImportJob>;
  /** What must stay in view below the list. */
  footer: RefObject<HTMLElement | null>;
}

type Row =
  | { key: string; folder: SessionFolder; session?: undefined }
  | { key: string; session: LocalSession; folder?: undefined };

/** Sessions by folder. Of thousands, only those around the view are in the page. */
export function SessionRows({ sessions, footer, jobs, ...shared }: SessionRowsProps) {
  const t = useT();
  const { selected, disabled, maxBytes, onSelect } = shared;
  const box = useRef<HTMLDivElement>(null);
  const maxHeight = useFitListHeight(box, footer);
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const [focused, setFocused] = useState<string>();
  const rows = useMemo(() => rowsOf(groupByFolder(sessions), closed), [sessions, closed]);

  // oxlint-disable-next-line react/incompatible-library -- nothing memoizes what this hook returns
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => box.current,
    getItemKey: useCallback((index: number) => rows[index]?.key ?? index, [rows]),
    estimateSize: () => ROW_HEIGHT,
    overscan: OVERSCAN,
    initialRect: FIRST_VIEW,
    // The row with the focus stays, wherever the list is scrolled to.
    rangeExtractor: useCallback(
      (range: Range) => {
        const index = rows.findIndex(({ key }) => key === focused);
        const indexes = new Set([...defaultRangeExtractor(range), ...(index < 0 ? [] : [index])]);
        return [...indexes].toSorted((a, b) => a - b);
      },
      [rows, focused],
    ),
  });

  function toggle(key: string): void {
    const next = new Set(closed);
    if (!next.delete(key)) next.add(key);
    setClosed(next);
  }

  return (
    <div
      ref={box}
      className="im-l"
      tabIndex={0}
      role="group"
      aria-label={t(texts.list)}
      style={{ maxHeight }}
    >
      <ul style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, key, start }) => {
          const { folder, session } = rows[index]!;
          return (
            <li
              key={key}
              ref={virtualizer.measureElement}
              data-index={index}
              style={{ top: start }}
              onFocus={() => setFocused(String(key))}
            >
              {session ? (
                <LocalSessionRow
                  session={session}
                  maxBytes={maxBytes}
                  disabled={disabled}
                  onSelect={onSelect}
                  isSelected={selected.has(session.id)}
                  job={jobs.get(session.id)}
                />
              ) : (
                <FolderRow
                  folder={folder}
                  selected={selected}
                  disabled={disabled}
                  onSelect={onSelect}
                  isOpen={!closed.has(folder.key)}
                  onToggle={() => toggle(folder.key)}
                />
              )}
            </li>
          );
        })}
      </ul>
    </div>
  );
}

interface FolderRowProps extends Omit<GroupCheckboxProps, 'label' | 'sessions'> {
  folder: SessionFolder;
  isOpen: boolean;
  onToggle: () => void;
}

function FolderRow({ folder, isOpen, onToggle, ...selection }: FolderRowProps) {
  const t = useT();
  const { key, label, items } = folder;
  return (
    <div className="im-h">
      <GroupCheckbox
        {...selection}
        label={t(texts.selectProject, { name: label })}
        sessions={items}
      />
      <button type="button" className="im-t" aria-expanded={isOpen} title={key} onClick={onToggle}>
        <Icon name={isOpen ? 'chev-down' : 'chev-right'} size={13} />
        <Icon name="folder" />
        <b className="cut">{label}</b>
      </button>
      <small>{t(texts.sessionCount, { n: items.length })}</small>
    </div>
  );
}

function rowsOf(folders: readonly SessionFolder[], closed: ReadonlySet<string>): readonly Row[] {
  return folders.flatMap((folder): Row[] => [
    { key: `folder ${folder.key}`, folder },
    ...(closed.has(folder.key)
      ? []
      : folder.items.map((session) => ({ key: session.id, session }))),
  ]);
}
