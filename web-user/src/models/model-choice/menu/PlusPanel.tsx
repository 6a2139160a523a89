/*
 * Draws the Plus tab: first the rows that `plusModelRows` builds from the sections, the user's own
 * list and recent models, then the tab's entries as blocks. Both parts share one row count, and
 * the plan's rows use it up first: with a count of 40 and 30 such rows, 10 are left for the
 * entries.
 */
import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem } from '#kit/ui/index.ts';
import { useRecentModels } from '../accounts/index.ts';
import { DefaultModelRow } from './DefaultModelRow.tsx';
import { EditButton } from './EditButton.tsx';
import { EntryBlock } from './EntryGroups.tsx';
import { modelMenuTexts as texts } from './menuTexts.ts';
import { ModelRow } from './ModelRow.tsx';
import type { TabPanelProps } from './ModelSourceTabs.tsx';
import { plusModelRows } from './plusModels.ts';
import { countRows, firstRows, useRowCount } from './rowWindow.tsx';

/** What the plan pays for: the platform's models, and those of the key that belongs to the plan. */
export function PlusPanel(props: TabPanelProps) {
  const { entries, checked, sections, selected, currentTab, myModels, loading, links, onPick } =
    props;
  const t = useT();
  const recent = useRecentModels();
  const rows = useMemo(
    () => plusModelRows({ sections, choice: selected, currentTab, myModels, recent }),
    [sections, selected, currentTab, myModels, recent],
  );
  const total = rows.length + countRows(entries);
  // The second argument reaches ten past the checked row's index: 24 gives 34, and no checked row
  // gives −1 + 10 = 9.
  const { count, end } = useRowCount(total, rows.findIndex(({ isChecked }) => isChecked) + 10);
  const { openSettings } = links;
  const editModels =
    openSettings && (() => openSettings(`byok:${sections.managed?.[0] ?? 'tolvenar'}`));

  // An entry without models still goes on to the full panel, where its block can say why it is
  // empty.
  if (total === 0 && entries.length === 0 && !loading) {
    return editModels ? (
      <MenuItem icon={<Icon name="plus" />} onSelect={editModels}>
        {t(texts.choosePlus)}
      </MenuItem>
    ) : (
      <p className="model-note">{t(texts.noKeyModels)}</p>
    );
  }
  // `EntryBlock` compares by identity, so the checked entry is matched by id here and passed as
  // the object being drawn.
  return (
    <>
      {total > 0 && <DefaultModelRow {...props} />}
      <div className="qd-menu-sec model-head">
        <span className="tx">Plus</span>
        {editModels && <EditButton label={t(texts.editPlus)} onClick={editModels} />}
      </div>
      {loading && <p className="model-note">{t(texts.loading)}</p>}
      {rows.slice(0, count).map(({ key, ...row }) => (
        <ModelRow key={key} {...row} withIcon onPick={onPick} />
      ))}
      {firstRows(entries, count - rows.length).map((entry) => (
        <EntryBlock
          key={entry.id}
          {...props}
          entry={entry}
          checked={entry.id === checked?.id ? entry : undefined}
        />
      ))}
      {end}
    </>
  );
}
