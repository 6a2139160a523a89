import { startTransition, useLayoutEffect, useState, type ReactNode } from 'react';
import { Router, UNSAFE_createHashHistory as createHashHistory } from 'react-router';
import { isChatPage } from './shell/shellNav.ts';

/**
 * Keeps the page's path in the address. A page may still load, and until it is there the last one
 * stays in view and works. Not so before a chat: it comes at once, or what is typed next would land
 * in the composer of the last one.
 */
export function AppRouter({ children }: { children: ReactNode }) {
  const [history] = useState(() => createHashHistory({ v5Compat: true }));
  const [{ action, location }, setPlace] = useState(() => ({
    action: history.action,
    location: history.location,
  }));
  useLayoutEffect(
    () =>
      history.listen((place) => {
        if (isChatPage(place.location.pathname)) setPlace(place);
        else startTransition(() => setPlace(place));
      }),
    [history],
  );
  return (
    <Router navigator={history} location={location} navigationType={action}>
      {children}
    </Router>
  );
}
