/*
 * Draws the menu row that leaves the model open, or nothing when no `defaultRow` is given;
 * choosing it hands the current tab to `onChoose`.
 */
import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem } from '#kit/ui/index.ts';
import { defaultModelText } from '../sourceNames.ts';
import type { ModelTab } from './tabs.ts';

/** The row that leaves the model open. */
export interface DefaultRow {
  isChecked: boolean;
  onChoose: (tab: ModelTab) => void;
}

export interface DefaultModelRowProps {
  tab: ModelTab;
  defaultRow?: DefaultRow;
}

export function DefaultModelRow({ tab, defaultRow }: DefaultModelRowProps) {
  const t = useT();
  // The panels render this row without looking at `defaultRow` first, so its absence must be
  // handled here.
  if (!defaultRow) return null;
  const { isChecked, onChoose } = defaultRow;
  return (
    <MenuItem
      role="menuitemradio"
      aria-checked={isChecked}
      className="model-row"
      meta={isChecked ? <Icon name="check" /> : undefined}
      onSelect={() => onChoose(tab)}
    >
      {t(defaultModelText)}
    </MenuItem>
  );
}
