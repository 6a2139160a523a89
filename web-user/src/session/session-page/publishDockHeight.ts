/** Tells the page how high the dock at its end is, so that toasts stand above it. A ref callback. */
export function publishDockHeight(dock: HTMLElement | null): (() => void) | undefined {
  if (!dock) return undefined;
  const { style } = document.documentElement;
  const observer = new ResizeObserver(() =>
    style.setProperty('--dock-h', `${dock.offsetHeight}px`),
  );
  observer.observe(dock);
  return () => {
    observer.disconnect();
    style.removeProperty('--dock-h');
  };
}
