import { useLayoutEffect } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useAppServices } from './AppServicesProvider.tsx';
import { unsavedEdits } from './typed/index.ts';

export interface GoToOptions {
  /** The link means a place in the page, so it leads there each time. */
  again?: boolean;
}

export type GoTo = (path: string, options?: GoToOptions) => void;

export interface Navigation {
  /**
   * Opens a path of the interface from outside its components. Setting the address would do as well,
   * but the router takes that for a step through the history, and Back no longer knows the way.
   */
  readonly goTo: GoTo;
  /** Where the user is now. Whoever has waited for an answer may know only where they were. */
  readonly pathInView: () => string | undefined;
  /** Lets `goTo` take the router's own way. Returns the undo. */
  readonly attachRouter: (goToInRouter: GoTo, pathInView: string) => () => void;
}

export function createNavigation(): Navigation {
  let router: { goTo: GoTo; pathInView: string } | undefined;
  return {
    goTo(path, options) {
      if (router) router.goTo(path, options);
      else window.location.hash = path;
    },
    pathInView: () => router?.pathInView,
    attachRouter(goTo, pathInView) {
      const attached = { goTo, pathInView };
      router = attached;
      return () => {
        if (router === attached) router = undefined;
      };
    },
  };
}

/** Lets the app's `goTo` use the router around the component. */
export function useGoToInRouter(): void {
  const { navigation, platform } = useAppServices();
  const { attachRouter } = navigation;
  const navigate = useNavigate();
  const { pathname, search, hash, key } = useLocation();
  const current = pathname + search + hash;

  useLayoutEffect(() => {
    // Where the user will be: a page that still loads leaves the last one in view.
    let wanted = current;
    return attachRouter((path, { again = false } = {}) => {
      // Whoever was asked about their changes may have stayed.
      const mayHaveStayed = unsavedEdits(platform.storage).length > 0;
      if (path !== wanted || mayHaveStayed) void navigate(path);
      // An address that is set again makes no step through the history.
      else if (again) void navigate(path, { replace: true });
      wanted = path;
    }, pathname);
    // The key changes with each step, also with one that leads back to the same page.
  }, [attachRouter, platform, navigate, current, pathname, key]);
}
