let latest: HTMLElement | undefined;

/** Tells the page how high the dock at its end is, so that toasts stand above it. A ref callback. */
export function publishDockHeight(dock: HTMLElement | null): (() => void) | undefined {
  if (!dock) return undefined;
  latest = dock;
  const { style } = document.documentElement;
  const observer = new ResizeObserver(() =>
    style.setProperty('--dock-h', `${dock.offsetHeight}px`),
  );
  observer.observe(dock);
  return () => {
    observer.disconnect();
    // Each change makes the browser style the whole page anew, and the next chat's dock is mostly as
    // high as this one.
    requestAnimationFrame(() => {
      if (latest === dock) style.removeProperty('--dock-h');
    });
  };
}
