import { useLayoutEffect } from 'react';
import { useLocation, useNavigate, type Location } from 'react-router';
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
  /** The same, and by which step they have come there. */
  readonly visitInView: () => PageVisit | undefined;
  /** Lets `goTo` take the router's own way. Returns the undo. */
  readonly attachRouter: (goToInRouter: GoTo, visitInView: PageVisit) => () => void;
}

/** A page as the user has come to it: each step has a key of its own, also one to the same path. */
export type PageVisit = Pick<Location, 'pathname' | 'key'>;

export function createNavigation(): Navigation {
  let router: { goTo: GoTo; visitInView: PageVisit } | undefined;
  return {
    goTo(path, options) {
      if (router) router.goTo(path, options);
      else window.location.hash = path;
    },
    pathInView: () => router?.visitInView.pathname,
    visitInView: () => router?.visitInView,
    attachRouter(goTo, visitInView) {
      const attached = { goTo, visitInView };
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
    return attachRouter(
      (path, { again = false } = {}) => {
        // Whoever was asked about their changes may have stayed.
        const mayHaveStayed = unsavedEdits(platform.storage).length > 0;
        if (path !== wanted || mayHaveStayed) void navigate(path);
        // An address that is set again makes no step through the history.
        else if (again) void navigate(path, { replace: true });
        wanted = path;
      },
      { pathname, key },
    );
    // The key changes with each step, also with one that leads back to the same page.
  }, [attachRouter, platform, navigate, current, pathname, key]);
}
