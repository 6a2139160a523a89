import type { SettingsPane, SettingsSection } from '@qd/core/registry/entries.ts';
import { useMemo, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { ErrorBoundary } from '#app/ErrorBoundary.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { useSettingsHost, useSettingsPanes } from '#app/settings-bridge/index.ts';
import { useRegistryList } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, PageTitle } from '#kit/ui/index.ts';
import { HostDrawing } from './HostDrawing.tsx';
import { paneFace } from './paneFaces.ts';
import type { SettingsNavItem } from './settingsNav.ts';
import { settingsPageTexts as texts } from './settingsPageTexts.ts';

export interface SettingsPaneViewProps {
  item: SettingsNavItem;
  /** The place in the pane to show. */
  anchor: string | undefined;
}

/** One pane with its heading, and with what others add above and below it. */
export function SettingsPaneView({ item, anchor }: SettingsPaneViewProps) {
  const t = useT();
  const { id, label, host } = item;
  const { prefs } = useSettingsHost();
  const pane = useSettingsPanes().find((entry) => !host && entry.id === id);
  const { description, ownHeader } = paneFace(id);
  return (
    <ErrorBoundary resetKey={id}>
      {!ownHeader && <PageTitle title={label} desc={description && t(description)} />}
      {/* The general pane says so beside its own switches. */}
      {prefs?.storageFailed && id !== 'general' && (
        <Banner tone="warning">{t(texts.storageFailed)}</Banner>
      )}
      {host && <HostDrawing drawing={host} />}
      <Sections paneId={id} placement="top" />
      {pane && <PaneBody pane={pane} anchor={anchor} />}
      <Sections paneId={id} placement="bottom" />
    </ErrorBoundary>
  );
}

/** Of its own, so that a pane may use hooks. */
function PaneBody({ pane, anchor }: { pane: SettingsPane<ReactNode>; anchor?: string }) {
  return pane.view({ paneId: pane.id, ...(anchor !== undefined && { anchor }) });
}

type SectionsProps = Pick<SettingsSection, 'paneId' | 'placement'>;

function Sections({ paneId, placement }: SectionsProps) {
  const caps = useCaps();
  const { hostSections } = useSettingsHost();
  const isHere = (entry: { placement?: string }) =>
    (entry.placement === 'top') === (placement === 'top');
  const fromHost = useMemo(() => hostSections?.(paneId) ?? [], [hostSections, paneId]);
  const fromFeatures = useRegistryList(useAppServices().registries.settingsSections).filter(
    (entry) => entry.paneId === paneId && isHere(entry) && (entry.when?.(caps) ?? true),
  );
  return (
    <>
      {fromHost.filter(isHere).map((section) => (
        <section key={section.id}>
          {section.title && <h2 className="st-sec">{section.title}</h2>}
          <HostDrawing drawing={section} />
        </section>
      ))}
      {fromFeatures.map((section) => (
        <SectionBody key={section.id} section={section} />
      ))}
    </>
  );
}

function SectionBody({ section }: { section: SettingsSection<ReactNode> }) {
  return section.view({ paneId: section.paneId });
}
