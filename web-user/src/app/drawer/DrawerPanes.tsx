import type { DrawerState, DrawerTab } from '@qd/core/stores/drawer.ts';
import { useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames } from '#kit/ui/index.ts';
import { ErrorBoundary } from '../ErrorBoundary.tsx';
import type { TabDef } from './drawerFaces.tsx';
import { drawerPanelTexts } from './drawerPanelTexts.ts';
import { paneElementId, tabElementId } from './DrawerTabBar.tsx';
import { activeDrawerTab } from './drawerTabs.ts';

export interface DrawerPanesProps {
  sessionId: string;
  drawer: DrawerState;
  defs: readonly TabDef[];
  /** Tabs with the same key share one pane. */
  paneKey: (tab: DrawerTab) => string;
  baseId: string;
}

/**
 * What the tabs show. A pane is made when it is first seen, and stays from then on: previews go on
 * running behind the others, and lists keep their place.
 */
export function DrawerPanes({ sessionId, drawer, defs, paneKey, baseId }: DrawerPanesProps) {
  const active = activeDrawerTab(drawer);
  const visibleKey = drawer.open && active ? paneKey(active) : undefined;

  const tabByKey = new Map<string, DrawerTab>();
  for (const tab of drawer.tabs) {
    const key = paneKey(tab);
    if (!tabByKey.has(key) || tab === active) tabByKey.set(key, tab);
  }
  const mountedKeys = useMountedKeys([...tabByKey.keys()], visibleKey);

  return [...tabByKey]
    .filter(([key]) => mountedKeys.has(key))
    .map(([key, tab]) => {
      const isVisible = key === visibleKey;
      return (
        <div
          key={key}
          id={paneElementId(baseId, tab.id)}
          className={classNames('dw-pane', isVisible && 'on')}
          role="tabpanel"
          aria-labelledby={tabElementId(baseId, tab.id)}
          data-tab={tab.id}
          hidden={!isVisible}
        >
          {/* Whoever comes back to a pane that failed gives it another try. */}
          <ErrorBoundary resetKey={String(isVisible)}>
            <PaneContent
              sessionId={sessionId}
              tab={tab}
              def={defs.find(({ type }) => type === tab.type)}
              isActive={isVisible}
            />
          </ErrorBoundary>
        </div>
      );
    });
}

interface PaneContentProps {
  sessionId: string;
  tab: DrawerTab;
  def: TabDef | undefined;
  isActive: boolean;
}

function PaneContent({ sessionId, tab: { id, params }, def, isActive }: PaneContentProps) {
  const t = useT();
  if (!def) return <p className="dw-na">{t(drawerPanelTexts.unavailable)}</p>;
  const { view: View } = def;
  return <View sessionId={sessionId} tabId={id} params={params} active={isActive} />;
}

/** The keys that have been visible, for as long as they exist. */
function useMountedKeys(
  keys: readonly string[],
  visibleKey: string | undefined,
): ReadonlySet<string> {
  const [mounted, setMounted] = useState<ReadonlySet<string>>(new Set());
  const next = keys.filter((key) => mounted.has(key) || key === visibleKey);
  const isSame = next.length === mounted.size && next.every((key) => mounted.has(key));
  if (!isSame) setMounted(new Set(next));
  return mounted;
}
