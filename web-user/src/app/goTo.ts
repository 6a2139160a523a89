import { useLayoutEffect } from 'react';
import { useLocation, useNavigate } from 'react-router';

interface GoToOptions {
  /** The link means a place in the page, so it leads there each time. */
  again?: boolean;
}

let navigateInRouter: typeof goTo | undefined;

/**
 * Opens a path of the interface from outside its components. Setting the address would do as well,
 * but the router takes that for a step through the history, and Back no longer knows the way.
 */
export function goTo(path: string, options?: GoToOptions): void {
  if (navigateInRouter) navigateInRouter(path, options);
  else window.location.hash = path;
}

/** Lets `goTo` use the router around the component. */
export function useGoTo(): void {
  const navigate = useNavigate();
  const { pathname, search, hash, key } = useLocation();
  const current = pathname + search + hash;

  useLayoutEffect(() => {
    // Where the user will be: a page that still loads leaves the last one in view.
    let wanted = current;
    const navigateHere: typeof goTo = (path, { again = false } = {}) => {
      if (path !== wanted) void navigate(path);
      // An address that is set again makes no step through the history.
      else if (again) void navigate(path, { replace: true });
      wanted = path;
    };
    navigateInRouter = navigateHere;
    return () => {
      if (navigateInRouter === navigateHere) navigateInRouter = undefined;
    };
    // The key changes with each step, also with one that leads back to the same page.
  }, [navigate, current, key]);
}
