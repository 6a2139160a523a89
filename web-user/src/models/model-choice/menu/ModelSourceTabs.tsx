import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem, MenuSection, SegmentedControl, Spinner } from '#kit/ui/index.ts';
import type { ModelSettingsLinks } from '../accounts/index.ts';
import type { ModelChoice, ModelChoiceSections } from '../choice.ts';
import type { OtherHarnessSections } from '../useHarnessModels.ts';
import type { DefaultRow } from './DefaultModelRow.tsx';
import './modelMenu.css';
import { modelMenuTexts as texts } from './menuTexts.ts';
import type { PickModel } from './ModelRow.tsx';
import { PlusPanel } from './PlusPanel.tsx';
import { SourcesPanel } from './SourcesPanel.tsx';
import { checkedEntry, tabEntries, type TabEntry } from './tabEntries.ts';
import { MODEL_SOURCE_TABS, type ModelTab } from './tabs.ts';

export interface ModelSourceTabsProps {
  sections: ModelChoiceSections;
  harness: string;
  /** What the other agents can run on. */
  others: readonly OtherHarnessSections[];
  selected: ModelChoice;
  /** The tab that holds what is chosen. */
  currentTab: ModelTab;
  /** The tab to which the user has turned. */
  tab?: ModelTab;
  onTab: (tab: ModelTab) => void;
  links: ModelSettingsLinks;
  /** Offers the paid plan. */
  onUpgrade?: () => void;
  /** Without the plan only its own models can be chosen. */
  plusLocked?: boolean;
  /** The agent can't be changed any more. */
  isHarnessFixed?: boolean;
  loading: boolean;
  configPending: boolean;
  /** The models that the user has picked for the Plus list, if they have. */
  myModels?: readonly string[];
  onPick: PickModel;
  /** The row that leaves the model open. */
  defaultRow?: DefaultRow;
}

/** What the panel of a tab draws from. */
export interface TabPanelProps extends Omit<ModelSourceTabsProps, 'tab' | 'onTab'> {
  tab: ModelTab;
  entries: readonly TabEntry[];
  /** The entry with the chosen model. */
  checked?: TabEntry;
}

/** The models of an agent, sorted by whose account they run on. */
export function ModelSourceTabs(props: ModelSourceTabsProps) {
  const { sections, harness, others, selected, currentTab, onTab, plusLocked, configPending } =
    props;
  const t = useT();
  const tab = props.tab ?? currentTab;
  const entries = useMemo(
    () => tabEntries({ tab, sections, harness, others }),
    [tab, sections, harness, others],
  );
  const checked = useMemo(
    () => checkedEntry(entries, sections, selected),
    [entries, sections, selected],
  );
  const panel: TabPanelProps = { ...props, tab, entries, checked };

  return (
    <>
      <MenuSection>{t(texts.model)}</MenuSection>
      <SegmentedControl
        label={t(texts.tabs)}
        semantics="tabs"
        variant="sy"
        className="model-tabs"
        value={tab}
        options={MODEL_SOURCE_TABS.map(({ id, label }) => ({ value: id, label: t(label) }))}
        onChange={onTab}
      />
      <div
        role="group"
        className="model-panel"
        aria-label={tab === 'plus' ? t(texts.plusModels) : undefined}
      >
        {plusLocked && tab !== 'plus' ? (
          <LockedPanel onUpgrade={props.onUpgrade} />
        ) : configPending && tab !== 'sub' ? (
          <p className="model-note is-loading">
            <Spinner size={12} />
            {t(texts.loading)}
          </p>
        ) : tab === 'plus' ? (
          <PlusPanel {...panel} />
        ) : (
          <SourcesPanel key={tab} {...panel} />
        )}
      </div>
    </>
  );
}

function LockedPanel({ onUpgrade }: Pick<ModelSourceTabsProps, 'onUpgrade'>) {
  const t = useT();
  return (
    <MenuItem
      icon={<Icon name="lock" />}
      aria-disabled={onUpgrade === undefined || undefined}
      meta={onUpgrade && <Icon name="chev-right" size={12} />}
      onSelect={onUpgrade}
    >
      {t(texts.unlock)}
    </MenuItem>
  );
}
