import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem } from '#kit/ui/index.ts';
import { DefaultModelRow } from './DefaultModelRow.tsx';
import { EntryGroups } from './EntryGroups.tsx';
import { modelMenuTexts as texts } from './menuTexts.ts';
import type { TabPanelProps } from './ModelSourceTabs.tsx';

/** The user's own subscriptions or keys. */
export function SourcesPanel(props: TabPanelProps) {
  const { tab, entries, sections, links } = props;
  const t = useT();
  const { addSource } = links;
  if (entries.length === 0) {
    if (!addSource || tab === 'plus') return <p className="model-note">{t(texts.noKeyModels)}</p>;
    return (
      <MenuItem icon={<Icon name="plus" />} onSelect={() => addSource(tab)}>
        {t(tab === 'sub' ? texts.connectSubscription : texts.addKey)}
      </MenuItem>
    );
  }

  const hasModels = entries.some(({ models }) => models.length > 0);
  return (
    <>
      {hasModels && <DefaultModelRow {...props} />}
      {!hasModels && tab === 'sub' && sections.unavailableSubs && (
        <p className="model-note">{t(texts.noSubscriptionModels)}</p>
      )}
      <EntryGroups {...props} />
    </>
  );
}
