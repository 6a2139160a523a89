import type { Platform } from '@qd/core/platform/platform.ts';
import { startTransition, useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import {
  Router,
  UNSAFE_createHashHistory as createHashHistory,
  type Navigator,
  type To,
} from 'react-router';
import { leaveEdits } from '#app/typed/index.ts';
import { closeByBack } from './closeByBack.ts';
import { isChatPage } from './shell/shellNav.ts';

export interface AppRouterProps {
  platform: Pick<Platform, 'confirm' | 'storage'>;
  children: ReactNode;
}

/**
 * Keeps the page's path in the address. A page may still load, and until it is there the last one
 * stays in view and works. Not so before a chat: it comes at once, or what is typed next would land
 * in the composer of the last one.
 */
export function AppRouter({ platform, children }: AppRouterProps) {
  const [history] = useState(() => createHashHistory({ v5Compat: true }));
  const [covered] = useState(() => closeByBack(history, platform));
  const [{ action, location }, setPlace] = useState(() => ({
    action: history.action,
    location: history.location,
  }));
  /** The address is already that of a page which isn't in view yet. */
  const isLeaving = useRef(false);

  useLayoutEffect(() => {
    if (location.key === history.location.key) isLeaving.current = false;
  }, [history, location]);
  useLayoutEffect(() => covered.attach(), [covered]);
  useLayoutEffect(
    () =>
      history.listen((place) => {
        if (place.action !== 'REPLACE') isLeaving.current = true;
        if (isChatPage(place.location.pathname)) setPlace(place);
        else startTransition(() => setPlace(place));
      }),
    [history],
  );

  const [navigator] = useState<Navigator>(() => ({
    ...history,
    push(to: To, state?: unknown) {
      const push = () => covered.push(to, state);
      const isOtherPage = typeof to === 'string' || to.pathname !== history.location.pathname;
      if (isOtherPage) void leaveEdits(platform, push);
      else push();
    },
    // A page that tidies up its own address must not lead back whoever has gone on.
    replace(to: To, state?: unknown) {
      if (!isLeaving.current) covered.replace(to, state);
    },
  }));
  return (
    <Router navigator={navigator} location={location} navigationType={action}>
      {children}
    </Router>
  );
}
