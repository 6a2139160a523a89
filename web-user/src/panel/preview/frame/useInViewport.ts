import { useEffect, useState } from 'react';

/** Whether any of the element is in the window. True while nobody looks. */
export function useInViewport(element: Element | null, enabled: boolean): boolean {
  const [isInView, setInView] = useState(true);
  useEffect(() => {
    if (!element || !enabled) return undefined;
    const observer = new IntersectionObserver((entries) =>
      setInView(entries.at(-1)?.isIntersecting ?? true),
    );
    observer.observe(element);
    return () => {
      observer.disconnect();
      setInView(true);
    };
  }, [element, enabled]);
  return isInView;
}
