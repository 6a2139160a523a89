import type { SlashCommand } from '@qd/contracts/slashCommand.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, type IconName } from '#kit/ui/index.ts';
import { isSelectable, unselectableReason, type SlashGroup } from './slashCommands.ts';

const SHARED: TextPair = { zh: '工作区共享', en: 'Workspace shared' };

/** Names an option for the text area, which points to the current one. */
export function optionId(menuId: string, { source, name }: SlashCommand): string {
  return `${menuId}-${source}-${name}`;
}

/** How many commands stand before each group. */
export function startsOf(groups: readonly SlashGroup[]): readonly number[] {
  let count = 0;
  return groups.map(({ commands }) => {
    const start = count;
    count += commands.length;
    return start;
  });
}

export function Heading({ label }: { label: TextPair }) {
  const t = useT();
  return (
    <div className="qd-menu-sec" aria-hidden>
      {t(label)}
    </div>
  );
}

export interface OptionProps {
  /** Of the menu. */
  id: string;
  command: SlashCommand;
  position: number;
  /** Of all commands. */
  count: number;
  /** The one that Enter takes. */
  current: SlashCommand | undefined;
  onPoint: (command: SlashCommand) => void;
  onChoose: (command: SlashCommand) => void;
}

export function Option({ id, command, position, count, current, onPoint, onChoose }: OptionProps) {
  const t = useT();
  const option = useRef<HTMLButtonElement>(null);
  const isCurrent = command === current;
  useEffect(() => {
    if (isCurrent) option.current?.scrollIntoView({ block: 'nearest' });
  }, [isCurrent]);

  const reason = unselectableReason(command);
  const detail = [reason ? t(reason) : command.description, versionOf(command, t(SHARED))];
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
