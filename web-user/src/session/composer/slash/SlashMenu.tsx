import type { SlashCommand } from '@qd/contracts/slashCommand.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useVirtualizer } from '@tanstack/react-virtual';
import { useEffect, useLayoutEffect, useRef, type RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, type IconName } from '#kit/ui/index.ts';
import type { LoadedCommands } from './commandSource.ts';
import { isSelectable, unselectableReason, type SlashGroup } from './slashCommands.ts';
import './slash.css';

const texts = {
  menu: { zh: '斜杠命令', en: 'Slash commands' },
  loading: { zh: '正在读取命令…', en: 'Loading commands…' },
  failed: { zh: '读取命令失败：{msg}', en: 'Couldn’t load commands: {msg}' },
  none: { zh: '没有匹配的命令', en: 'No matching commands' },
  shared: { zh: '工作区共享', en: 'Workspace shared' },
} satisfies Record<string, TextPair>;

/** With more commands than this, only those in view are in the page. */
const MAX_PLAIN_ROWS = 50;
const HEADING_HEIGHT = 28;
const COMMAND_HEIGHT = 54;
const MENU_MARGIN = 5;

export interface SlashMenuProps {
  id: string;
  loaded: LoadedCommands;
  groups: readonly SlashGroup[];
  /** The one that Enter takes. */
  current: SlashCommand | undefined;
  onPoint: (command: SlashCommand) => void;
  onChoose: (command: SlashCommand) => void;
}

/** The commands that match what the user types, above the text area, which keeps the focus. */
export function SlashMenu(props: SlashMenuProps) {
  const { id, loaded, groups } = props;
  const t = useT();
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (list.current) list.current.scrollTop = 0;
  }, [groups]);

  const count = groups.reduce((sum, { commands }) => sum + commands.length, 0);
  return (
    <div
      ref={list}
      id={id}
      className="slash-menu"
      role="listbox"
      aria-label={t(texts.menu)}
      // The text area keeps the focus.
      onPointerDown={(event) => event.preventDefault()}
    >
      <Note loaded={loaded} isEmpty={count === 0} />
      {count > MAX_PLAIN_ROWS ? (
        <LongList {...props} list={list} count={count} />
      ) : (
        <ShortList {...props} count={count} />
      )}
    </div>
  );
}

/** Names an option for the text area, which points to the current one. */
export function optionId(menuId: string, { source, name }: SlashCommand): string {
  return `${menuId}-${source}-${name}`;
}

function Note({ loaded, isEmpty }: { loaded: LoadedCommands; isEmpty: boolean }) {
  const t = useT();
  switch (loaded.state) {
    case 'none':
    case 'loading':
      return <p className="slash-note">{t(texts.loading)}</p>;
    case 'failed':
      return <p className="slash-note">{t(texts.failed, { msg: t(loaded.error) })}</p>;
    case 'loaded':
      return isEmpty && <p className="slash-note">{t(texts.none)}</p>;
  }
}

type ListProps = SlashMenuProps & { count: number };

function ShortList({ groups, ...rest }: ListProps) {
  const t = useT();
  const starts = startsOf(groups);
  return groups.map(({ source, label, commands }, group) => (
    <div key={source} role="group" aria-label={t(label)}>
      <Heading label={label} />
      {commands.map((command, at) => (
        <Option key={command.name} {...rest} command={command} position={starts[group]! + at} />
      ))}
    </div>
  ));
}

type Row = { label: TextPair } | { command: SlashCommand; position: number };

function LongList({ groups, list, ...rest }: ListProps & { list: RefObject<HTMLElement | null> }) {
  const starts = startsOf(groups);
  const rows = groups.flatMap<Row>(({ label, commands }, group) => [
    { label },
    ...commands.map((command, at) => ({ command, position: starts[group]! + at })),
  ]);
  const currentRow = rows.findIndex((row) => 'command' in row && row.command === rest.current);
  // oxlint-disable-next-line react/incompatible-library -- drawn anew whenever the list scrolls
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => list.current,
    estimateSize: (at) => ('command' in rows[at]! ? COMMAND_HEIGHT : HEADING_HEIGHT),
    overscan: 8,
    paddingStart: MENU_MARGIN,
    paddingEnd: MENU_MARGIN,
    // The text area points to the current row, so that one is always in the page.
    rangeExtractor: ({ startIndex, endIndex, overscan, count }) => {
      const from = Math.max(0, startIndex - overscan);
      const to = Math.min(count - 1, endIndex + overscan);
      const shown = new Set(Array.from({ length: to - from + 1 }, (_, at) => from + at));
      if (currentRow !== -1) shown.add(currentRow);
      return [...shown].toSorted((a, b) => a - b);
    },
  });
  useEffect(() => {
    if (currentRow !== -1) virtualizer.scrollToIndex(currentRow, { align: 'auto' });
  }, [virtualizer, currentRow]);

  return (
    <div className="slash-sizer" style={{ height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map(({ index, start }) => {
        const row = rows[index]!;
        return (
          <div
            key={index}
            ref={virtualizer.measureElement}
            data-index={index}
            style={{ translate: `0 ${start}px` }}
          >
            {'command' in row ? <Option {...rest} {...row} /> : <Heading {...row} />}
          </div>
        );
      })}
    </div>
  );
}

/** How many commands stand before each group. */
function startsOf(groups: readonly SlashGroup[]): readonly number[] {
  let count = 0;
  return groups.map(({ commands }) => {
    const start = count;
    count += commands.length;
    return start;
  });
}

function Heading({ label }: { label: TextPair }) {
  const t = useT();
  return (
    <div className="qd-menu-sec" aria-hidden>
      {t(label)}
    </div>
  );
}

type OptionProps = Omit<ListProps, 'groups' | 'loaded'> & {
  command: SlashCommand;
  position: number;
};

function Option({ id, command, position, count, current, onPoint, onChoose }: OptionProps) {
  const t = useT();
  const option = useRef<HTMLButtonElement>(null);
  const isCurrent = command === current;
  useEffect(() => {
    if (isCurrent) option.current?.scrollIntoView({ block: 'nearest' });
  }, [isCurrent]);

  const reason = unselectableReason(command);
  const detail = [reason ? t(reason) : command.description, versionOf(command, t(texts.shared))];
  const canChoose = isSelectable(command);
  return (
    <button
      ref={option}
      type="button"
      id={optionId(id, command)}
      role="option"
      tabIndex={-1}
      aria-selected={isCurrent}
      aria-disabled={!canChoose || undefined}
      aria-posinset={position + 1}
      aria-setsize={count}
      className={classNames('qd-mi', isCurrent && 'is-current')}
      onPointerMove={() => canChoose && !isCurrent && onPoint(command)}
      onClick={() => onChoose(command)}
    >
      <Icon name={iconOf(command)} />
      <span className="lb">
        <b>/{command.name}</b>{' '}
        {command.args_hint && <span className="dim">{command.args_hint}</span>}
        <small>{detail.filter(Boolean).join(' · ')}</small>
      </span>
      {isCurrent && <span className="mt">↵</span>}
    </button>
  );
}

function iconOf({ kind }: SlashCommand): IconName {
  if (kind === 'skill') return 'magic';
  return kind === 'builtin' ? 'chat' : 'plug';
}

/** Which version it is, where there may be several. */
function versionOf(
  { version, source, source_machine_name }: SlashCommand,
  shared: string,
): string | undefined {
  if (!version || (source !== 'cloud' && source !== 'exec_machine')) return undefined;
  const place = source === 'cloud' ? shared : source_machine_name;
  return [`v${version}`, place].filter(Boolean).join(' · ');
}
