import type { AppServices } from '#app/appServices.ts';
import type { Feature } from '#app/feature.ts';
import type { GoTo } from '#app/navigation.ts';

/** Opens the sessions and pages that the host, a notification or another feature asks for. */
export const navFeature: Feature = { name: 'nav', register: registerNav };

function registerNav({ bus, platform, navigation }: AppServices): () => void {
  const { goTo } = navigation;
  const stopFocus = bus.handle('session.focus', ({ sessionId, seq }) => {
    const path = `/sessions/${encodeURIComponent(sessionId)}`;
    if (seq && Number.isInteger(seq) && seq > 0) goTo(`${path}?seq=${seq}`, { again: true });
    else goTo(path);
  });
  const stopSessions = platform.onOpenSession((link) => {
    // Nobody waits for it, and a failure leaves the page where it is.
    bus.call('session.focus', link).catch(() => undefined);
  });
  const stopRoutes = platform.onOpenRoute?.((route) => openHostRoute(route, goTo));

  return () => {
    stopRoutes?.();
    stopSessions();
    stopFocus();
  };
}

/** Opens a page of the interface. Anything that might lead out of it is ignored. */
function openHostRoute(route: string, goTo: GoTo): void {
  const isInside =
    route.startsWith('/') && !route.startsWith('//') && !route.startsWith('/account/');
  if (isInside) goTo(route);
}
