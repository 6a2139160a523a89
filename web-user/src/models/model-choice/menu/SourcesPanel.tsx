/*
 * Draws the tabs of the user's own sources. The entries are put in group order, cut to the current
 * row count and handed to `EntryGroups`; without entries, a row to add a source or a plain note
 * takes their place.
 */
import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem } from '#kit/ui/index.ts';
import { DefaultModelRow } from './DefaultModelRow.tsx';
import { EntryGroups } from './EntryGroups.tsx';
import { modelMenuTexts as texts } from './menuTexts.ts';
import type { TabPanelProps } from './ModelSourceTabs.tsx';
import { countRows, firstRows, useRowCount } from './rowWindow.tsx';
import { groupTabEntries } from './tabEntries.ts';

/** The user's own subscriptions or keys. */
export function SourcesPanel(props: TabPanelProps) {
  const { tab, entries, checked, sections, selected, links } = props;
  const t = useT();
  // As they stand below their headings, so that rows to come never push others down.
  const ordered = useMemo(
    () => groupTabEntries(entries, tab).flatMap((group) => group.entries),
    [entries, tab],
  );
  // The checked model's index over the whole list: with 10 rows in the entries before it and the
  // model at index 2, this is 12, and 22 goes to `useRowCount`. `indexOf` needs `checked` to be
  // the same object as in `ordered`.
  const checkedRow = checked
    ? countRows(ordered.slice(0, ordered.indexOf(checked))) +
      checked.models.findIndex(({ name }) => name === selected.model)
    : 0;
  const total = countRows(ordered);
  const { count, end } = useRowCount(total, checkedRow + 10);
  const shown = useMemo(() => firstRows(ordered, count), [ordered, count]);

  const { addSource } = links;
  if (entries.length === 0) {
    if (!addSource || tab === 'plus') return <p className="model-note">{t(texts.noKeyModels)}</p>;
    return (
      <MenuItem icon={<Icon name="plus" />} onSelect={() => addSource(tab)}>
        {t(tab === 'sub' ? texts.connectSubscription : texts.addKey)}
      </MenuItem>
    );
  }
  // The cut list is searched by id, since `checked` may lie beyond it or be another object there.
  return (
    <>
      {total > 0 && <DefaultModelRow {...props} />}
      {total === 0 && tab === 'sub' && sections.unavailableSubs && (
        <p className="model-note">{t(texts.noSubscriptionModels)}</p>
      )}
      <EntryGroups
        {...props}
        entries={shown}
        checked={shown.find(({ id }) => id === checked?.id)}
      />
      {end}
    </>
  );
}
