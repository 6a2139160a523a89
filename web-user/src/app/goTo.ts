import { useLayoutEffect } from 'react';
import { useLocation, useNavigate } from 'react-router';

let navigateInRouter: ((path: string) => void) | undefined;

/**
 * Opens a path of the interface from outside its components. Setting the address would do as well,
 * but the router takes that for a step through the history, and Back no longer knows the way.
 */
export function goTo(path: string): void {
  if (navigateInRouter) navigateInRouter(path);
  else window.location.hash = path;
}

/** Lets `goTo` use the router around the component. */
export function useGoTo(): void {
  const navigate = useNavigate();
  const { pathname, search, hash } = useLocation();
  const current = pathname + search + hash;

  useLayoutEffect(() => {
    const navigateHere = (path: string) => {
      // As with an address that is set again, nothing happens.
      if (path !== current) void navigate(path);
    };
    navigateInRouter = navigateHere;
    return () => {
      if (navigateInRouter === navigateHere) navigateInRouter = undefined;
    };
  }, [navigate, current]);
}
