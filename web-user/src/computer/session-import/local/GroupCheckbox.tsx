import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { TriStateCheckbox } from '#kit/ui/index.ts';
import { isImportable } from './localSessions.ts';

/** Selects sessions, or takes them out of the selection again. */
export type SelectSessions = (ids: readonly string[], isOn: boolean) => void;

export interface GroupCheckboxProps {
  label: string;
  sessions: readonly LocalSession[];
  selected: ReadonlySet<string>;
  disabled: boolean;
  onSelect: SelectSessions;
}

/** Stands for all sessions of a group that can be imported. */
export function GroupCheckbox(props: GroupCheckboxProps) {
  const { label, sessions, selected, disabled, onSelect } = props;
  const ids = sessions.filter(isImportable).map(({ id }) => id);
  const count = ids.filter((id) => selected.has(id)).length;
  const isAll = count > 0 && count === ids.length;
  return (
    <TriStateCheckbox
      label={label}
      state={isAll ? 'on' : count > 0 ? 'mix' : 'off'}
      disabled={disabled || ids.length === 0}
      onToggle={() => onSelect(ids, !isAll)}
    />
  );
}
