/*
 * Draws a tab's source entries as headed groups of model rows. The tab's entries are sorted into
 * groups; each group gets a heading, and a subheading per entry when it holds several.
 * `EntryBlock` then draws the notes and rows of a single entry, and the Plus panel uses it
 * directly, without groups. The checked entry is compared by identity, so callers must pass the
 * very object that stands in `entries`.
 */
import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, harnessDisplayName, VendorIcon } from '#kit/ui/index.ts';
import { EditButton } from './EditButton.tsx';
import { modelMenuTexts as texts } from './menuTexts.ts';
import { ModelRow } from './ModelRow.tsx';
import type { TabPanelProps } from './ModelSourceTabs.tsx';
import { shortModelName } from './shortModelName.ts';
import { entryPick, groupTabEntries, type EntryGroup, type TabEntry } from './tabEntries.ts';

/** The subscriptions or keys of a tab, each below its heading. */
export function EntryGroups(props: TabPanelProps) {
  const { tab, entries } = props;
  const groups = useMemo(() => groupTabEntries(entries, tab), [entries, tab]);
  return groups.map((group) => <Group key={group.key} {...props} group={group} />);
}

function Group({ group, ...props }: TabPanelProps & { group: EntryGroup }) {
  const { tab, checked } = props;
  const t = useT();
  const { entries, title } = group;
  // A group must hold at least one entry: the heading takes its tip and icon from the first.
  const first = entries[0]!;
  // The heading's edit button opens the checked entry if it is in this group, else the first. With
  // keys A and B and B checked, it opens B.
  const edited = checked && entries.includes(checked) ? checked : first;
  return (
    <>
      <div
        className={classNames(
          'qd-menu-sec',
          'model-head',
          !entries.some(({ ok }) => ok) && 'is-dim',
        )}
        data-tip={first.tip && t(first.tip)}
      >
        <VendorIcon vendor={glyphOf(first)} size={14} />
        <span className="tx">{t(title)}</span>
        {tab === 'key' && edited.ok && <EditEntry {...props} entry={edited} />}
      </div>
      {entries.map((entry) => (
        <div key={entry.id} role="group" aria-label={t(entry.title)}>
          {entries.length > 1 && (
            <div className="qd-menu-sec model-head model-subhead">
              <span className="tx">{t(entry.title)}</span>
              {tab === 'key' && entry.ok && <EditEntry {...props} entry={entry} />}
            </div>
          )}
          <EntryBlock {...props} entry={entry} />
        </div>
      ))}
    </>
  );
}

function EditEntry({ links, entry }: TabPanelProps & { entry: TabEntry }) {
  const t = useT();
  const { openSettings } = links;
  if (!openSettings) return null;
  const { title, ref } = entry;
  return (
    <EditButton
      label={t(texts.editEntry, { title: t(title) })}
      onClick={() => openSettings(ref ? `byok:${ref}` : 'models')}
    />
  );
}

/** The models of one source, with what there is to say about them. */
export function EntryBlock(props: TabPanelProps & { entry: TabEntry }) {
  const { entry, tab, selected, checked, isHarnessFixed, onPick } = props;
  const t = useT();
  // `ModelRow` is memoized, so the pick has to stay the same object between renders; a fresh one
  // would redraw every row of the entry.
  const pick = useMemo(() => entryPick(entry), [entry]);
  const { ok, why, degraded, models, fix } = entry;
  // A usable entry has a note only when its model list is empty: its own `why`, else the general
  // text. An unusable one shows its `why`, if any, above the dimmed rows.
  const note = ok && models.length === 0 ? (why ?? texts.noKeyModels) : ok ? undefined : why;
  // Only while the agent can still change does the tip offer a switch. Rows of an unusable entry
  // are disabled once the agent is fixed; before that they stay selectable and pass `fix` to
  // `onPick`.
  const tip =
    fix && !isHarnessFixed ? t(texts.switchAndUse, { h: harnessDisplayName(fix) }) : undefined;
  return (
    <>
      {note && <p className="model-note">{t(note)}</p>}
      {ok && degraded && <p className="model-note is-warning">{t(texts.degraded)}</p>}
      {models.map((model) => (
        <ModelRow
          key={model.name}
          model={model}
          pick={pick}
          fix={fix}
          label={tab === 'sub' ? shortModelName(model.display_name || model.name) : undefined}
          tip={tip}
          withIcon={tab === 'plus'}
          isChecked={entry === checked && model.name === selected.model}
          isDimmed={!ok}
          disabled={!ok && isHarnessFixed}
          onPick={onPick}
        />
      ))}
    </>
  );
}

/** Whose models they are. */
function glyphOf({ provider, vendor, models }: TabEntry): string {
  // The two subscription providers decide before any vendor. A vendor of `other` counts as
  // unknown, so the first model's vendor is tried next.
  if (provider === 'chatgpt') return 'openai';
  if (provider === 'claude') return 'anthropic';
  if (vendor && vendor !== 'other') return vendor;
  return models[0]?.vendor || provider || 'other';
}
