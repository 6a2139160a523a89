/**
 * Marks what is being scrolled, until it has been still for a while. The style sheet shows scroll
 * bars on marked elements alone.
 */
export function markScrollActivity(root: Document | Element = document, stillMs = 800): () => void {
  const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>();

  function mark({ target }: Event): void {
    const element = target instanceof Element ? target : document.scrollingElement;
    if (!element) return;
    element.setAttribute('data-scroll-active', '');
    clearTimeout(timers.get(element));
    timers.set(
      element,
      setTimeout(() => element.removeAttribute('data-scroll-active'), stillMs),
    );
  }

  root.addEventListener('scroll', mark, { capture: true, passive: true });
  return () => root.removeEventListener('scroll', mark, { capture: true });
}
