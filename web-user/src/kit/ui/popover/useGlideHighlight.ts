import { useEffect, type RefObject } from 'react';
import { useRefElement } from '../useRefElement.ts';

const ITEMS = '[role=menuitem], [role=menuitemradio], [role=menuitemcheckbox], [role=option]';

/**
 * Moves the container's highlight (its child of class "qd-gl") to the item under the pointer or
 * with the focus. It slides between items and appears in place on the first one.
 */
export function useGlideHighlight(
  container: RefObject<HTMLElement | null>,
  enabled = true,
  selector = ITEMS,
): void {
  const element = useRefElement(container);

  useEffect(() => {
    if (!enabled || !element) return undefined;
    const turnOff = () => element.setAttribute('data-gl', 'off');
    turnOff();

    function follow({ target }: Event): void {
      const item = (target as Element).closest<HTMLElement>(selector);
      // A submenu inside this one has a highlight of its own; here its entry stays marked.
      if (!element || !item || item.closest('[data-gl]') !== element) return;
      if (isDisabled(item)) turnOff();
      else moveTo(element, item);
    }
    function leaveByPointer(): void {
      if (!element?.contains(document.activeElement)) turnOff();
    }
    function leaveByFocus({ relatedTarget }: FocusEvent): void {
      if (!element?.contains(relatedTarget as Node | null) && !element?.matches(':hover'))
        turnOff();
    }

    element.addEventListener('pointerover', follow);
    element.addEventListener('focusin', follow);
    element.addEventListener('pointerleave', leaveByPointer);
    element.addEventListener('focusout', leaveByFocus);
    return () => {
      turnOff();
      element.removeEventListener('pointerover', follow);
      element.removeEventListener('focusin', follow);
      element.removeEventListener('pointerleave', leaveByPointer);
      element.removeEventListener('focusout', leaveByFocus);
    };
  }, [element, enabled, selector]);
}

function isDisabled(item: HTMLElement): boolean {
  return item.matches(':disabled, [aria-disabled="true"]');
}

function moveTo(container: HTMLElement, item: HTMLElement): void {
  const highlight = container.querySelector<HTMLElement>(':scope > .qd-gl');
  if (!highlight) return;
  const appears = container.dataset.gl !== 'on';
  highlight.classList.toggle('jump', appears);
  highlight.classList.toggle('danger', item.classList.contains('danger'));

  const { x, y } = offsetWithin(container, item);
  const values = {
    '--gl-x': `${x}px`,
    '--gl-y': `${y}px`,
    '--gl-w': `${item.offsetWidth}px`,
    '--gl-h': `${item.offsetHeight}px`,
    '--gl-r': getComputedStyle(item).borderRadius,
  };
  for (const [name, value] of Object.entries(values)) container.style.setProperty(name, value);
  container.dataset.gl = 'on';

  if (!appears) return;
  // Laid out in place first, so that only later moves slide.
  highlight.getBoundingClientRect();
  highlight.classList.remove('jump');
}

function offsetWithin(container: HTMLElement, item: HTMLElement): { x: number; y: number } {
  let x = 0;
  let y = 0;
  let element: Element | null = item;
  while (element instanceof HTMLElement && element !== container) {
    x += element.offsetLeft;
    y += element.offsetTop;
    element = element.offsetParent;
  }
  return { x, y };
}
