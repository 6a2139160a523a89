/*
 * Puts the session drawer on the home page, where no session exists yet, and keeps its state under
 * the fixed key `HOME_DRAWER_KEY`. Entries that need a session are drawn disabled with a handler
 * that does nothing. The launch entry for the cloud server is the exception: it hides the drawer
 * and goes to a route of its own.
 */
import type { RefObject } from 'react';
import { useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { HOME_DRAWER_KEY, type DrawerMenuItem, type DrawerTabType } from '#app/drawer/index.ts';
import { useRegistryList } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { drawerMenuItem } from './drawerTabKinds.tsx';
import { SessionDrawer } from './SessionDrawer.tsx';
import { useSessionDrawer } from './useSessionDrawer.ts';

const LAUNCHED: readonly DrawerTabType[] = ['changes', 'files', 'preview', 'computer'];
/**
 * `later` makes all of these, so in the menu even the cloud server is disabled; it can be reached
 * from the launch list alone, and there only if its tab kind is registered.
 */
const MENU: readonly DrawerTabType[] = [...LAUNCHED, 'sideChat'];

/** The drawer beside a task that isn't begun: it shows what there will be. */
export function DrawerHost({ hostRef }: { hostRef: RefObject<HTMLElement | null> }) {
  const t = useT();
  const navigate = useNavigate();
  const drawer = useSessionDrawer(HOME_DRAWER_KEY, true);
  const tabs = useRegistryList(useAppServices().registries.drawerTabs);

  const later = (type: DrawerTabType): DrawerMenuItem =>
    drawerMenuItem(t, type, { disabled: true, onSelect: () => undefined });
  // The cloud server is there without a session, on a page of its own.
  const server = drawerMenuItem(t, 'computer', {
    disabled: !tabs.some(({ type }) => type === 'computer'),
    onSelect() {
      drawer.hide();
      void navigate('/computer');
    },
  });
  return (
    <SessionDrawer
      drawer={drawer}
      hostRef={hostRef}
      launch={LAUNCHED.map((type) => (type === 'computer' ? server : later(type)))}
      menu={() => [{ key: 'open', label: t(commonWords.open), items: MENU.map(later) }]}
    />
  );
}
