/*
 * Fills the general drawer with what belongs to one session: the entries that open tabs, the faces
 * of subagents and previews, and the context that its tabs read. Previews live in `previewStore`
 * and the drawer holds one tab for each, so choices and closings made in the drawer are passed on
 * to that store. Tabs of the other kinds are opened through the `drawer` handle alone. The context
 * also lets a tab hide the drawer or lead to a changed file.
 */
import type { DrawerTab } from '@qd/core/stores/drawer.ts';
import { useLayoutEffect, useMemo, type RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  activeDrawerTab,
  tabInstanceKey,
  useOpenItems,
  type DrawerMenuGroup,
  type DrawerMenuItem,
  type DrawerTabFace,
  type DrawerTabType,
} from '#app/drawer/index.ts';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import {
  previewAddressLabel,
  previewStore,
  usePreviewState,
  type PreviewTabs,
} from '../preview/model/index.ts';
import { SessionDrawerContextProvider, type SessionDrawerContext } from './context.ts';
import { drawerMenuItem } from './drawerTabKinds.tsx';
import { SessionDrawer, type SessionDrawerProps } from './SessionDrawer.tsx';
import { showChangesAt } from './showChangesAt.ts';
import type { DrawerHandle } from './useSessionDrawer.ts';

/**
 * The three omitted fields are made here from `sess`, `drawer` and the command bus, so the page
 * passes only what the drawer can't work out itself.
 */
export interface SessionPageDrawerProps
  extends
    Omit<SessionDrawerContext, 'sessionId' | 'hide' | 'showChanges'>,
    Pick<SessionDrawerProps, 'onDrag'> {
  drawer: DrawerHandle;
  hostRef: RefObject<HTMLElement | null>;
  /** The session may have a side chat. */
  sideChatOk: boolean;
}

const OPENED: readonly DrawerTabType[] = ['changes', 'files', 'preview', 'computer', 'sideChat'];

/** The right drawer of a session's page. */
export function SessionPageDrawer(props: SessionPageDrawerProps) {
  const { sess, drawer, hostRef, onDrag, sideChatOk, agents } = props;
  const { session_id: sessionId } = sess;
  const t = useT();
  const { pv } = usePreviewState(sessionId);
  const kinds = useOpenItems(sessionId);
  useChosenPreview(drawer);

  // A new preview is first made in `previewStore`, which numbers it, and only then is the drawer
  // turned to the previews, so that the new one is there to be shown.
  function open(type: DrawerTabType): void {
    if (type !== 'preview') {
      drawer.open(type);
      return;
    }
    previewStore.newTab(sessionId);
    drawer.setSide('preview');
  }

  // Refusals by the session itself. An entry is also disabled when its kind isn't registered, so a
  // standalone session loses changes and files even where both kinds exist. Previews have no rule
  // here and depend on registration alone.
  const isRefused: Partial<Record<DrawerTabType, boolean>> = {
    changes: sess.standalone,
    files: sess.standalone,
    computer: sess.control_side === 'local',
    sideChat: !sideChatOk,
  };
  /** `items` has the kinds of tabs that there are. */
  const openItems = (items: readonly DrawerMenuItem[]) =>
    OPENED.map((type) =>
      drawerMenuItem(t, type, {
        disabled: isRefused[type] || !items.some(({ key }) => key === type),
        onSelect: () => open(type),
      }),
    );
  // The menu keeps disabled entries in view, while the launch list drops them and leaves out the
  // side chat as well.
  const menu = (items: readonly DrawerMenuItem[]): DrawerMenuGroup[] => [
    { key: 'subagents', label: t(rightPanelTexts.subagents), items: agents.items() },
    { key: 'open', label: t(commonWords.open), items: openItems(items) },
  ];

  return (
    <SessionDrawerContextProvider value={useDrawerContext(props)}>
      <SessionDrawer
        drawer={drawer}
        hostRef={hostRef}
        onDrag={onDrag}
        face={(tab) =>
          tab.type === 'subagent' ? agents.face(tabInstanceKey(tab)) : previewFace(t, tab, pv)
        }
        launch={openItems(kinds).filter(({ key, disabled }) => key !== 'sideChat' && !disabled)}
        menu={menu}
        paneKey={drawerPaneKey}
        onCloseTab={(tab) => {
          // Compared with undefined and not by truth, since 0 would be a valid number. Tabs that
          // aren't numbered previews have nothing to close in the store.
          const previewId = previewIdOf(tab);
          if (previewId !== undefined) previewStore.closeTab(sessionId, previewId);
        }}
      />
    </SessionDrawerContextProvider>
  );
}

/** All previews stand in one pane, which shows the active one and keeps the others running. */
function drawerPaneKey({ id, type }: DrawerTab): string {
  // Previews 1 and 2 both give the key `preview`, so switching between them stays in one pane.
  // With their own ids each would get a separate pane.
  return type === 'preview' ? type : id;
}

function useDrawerContext({
  sess,
  projectName,
  refreshKey,
  focusFile,
  agents,
  serverOpen,
  ask,
  onClosePreview,
  drawer,
}: SessionPageDrawerProps): SessionDrawerContext {
  const { bus } = useAppServices();
  const { session_id: sessionId } = sess;
  // Tabs that read the context render again whenever this object changes. The memo helps only as
  // long as the page passes stable values: a fresh `agents` or `ask` on each render makes a fresh
  // context.
  return useMemo(() => {
    const showTab = () => drawer.open('changes');
    return {
      sessionId,
      sess,
      projectName,
      refreshKey,
      focusFile,
      agents,
      serverOpen,
      ask,
      onClosePreview,
      hide: drawer.hide,
      // With a path, the opening goes over the bus; `showTab` is the fallback when the command is
      // absent or its call fails, and then the list opens without the file.
      showChanges(path?: string) {
        if (path === undefined) showTab();
        else showChangesAt(bus, sessionId, path, showTab);
      },
    };
  }, [
    bus,
    sessionId,
    sess,
    projectName,
    refreshKey,
    focusFile,
    agents,
    serverOpen,
    ask,
    onClosePreview,
    drawer,
  ]);
}

/** Shows the preview whose tab the user has chosen in the drawer. */
function useChosenPreview({ key, state }: DrawerHandle): void {
  // While the drawer is closed, or another kind of tab is in front, there is no number here and
  // the store keeps the preview it had selected.
  const active = state.open ? activeDrawerTab(state) : undefined;
  const previewId = active && previewIdOf(active);
  // A layout effect runs before the browser paints, so the store learns of the choice before the
  // newly chosen tab is drawn on screen.
  useLayoutEffect(() => {
    if (previewId !== undefined) previewStore.selectTab(key, previewId);
  }, [key, previewId]);
}

function previewFace(t: Translate, tab: DrawerTab, pv: PreviewTabs): DrawerTabFace | undefined {
  if (tab.type !== 'preview') return undefined;
  const preview = pv.tabs.find(({ id }) => id === previewIdOf(tab));
  const label = preview
    ? previewAddressLabel(preview.cur) || t(rightPanelTexts.newTab)
    : t(rightPanelTexts.browser);
  const title = preview?.title ? `${preview.title} · ${label}` : label;
  return { label, title, icon: <Icon name="globe" size={14} /> };
}

/** The number of the preview that the tab stands for. */
function previewIdOf(tab: DrawerTab): number | undefined {
  const key = tab.type === 'preview' ? tabInstanceKey(tab) : '';
  // The instance key `12` gives 12. A key with anything but digits gives undefined, so a tab that
  // isn't tied to a numbered preview never reaches the store.
  return /^\d+$/.test(key) ? Number(key) : undefined;
}
