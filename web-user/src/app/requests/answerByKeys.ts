import type { KeyboardEvent } from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { PAGE_MARKS } from '../shortcuts/index.ts';

const SUBMIT = `[${PAGE_MARKS.requestSubmit}]:not([aria-disabled="true"])`;

/** The keys of an open request: Escape puts it off, Enter with Command or Control says yes. */
export function answerByKeys(event: KeyboardEvent<HTMLElement>, onLater: () => void): void {
  const { key, ctrlKey, metaKey, repeat, target, nativeEvent } = event;
  if (event.defaultPrevented || isComposing(nativeEvent)) return;
  if (key === 'Escape') {
    event.preventDefault();
    if (!repeat) onLater();
  } else if (key === 'Enter' && (ctrlKey || metaKey)) {
    event.preventDefault();
    if (!repeat) event.currentTarget.querySelector<HTMLElement>(SUBMIT)?.click();
  } else if (repeat && (target as Element).matches('button')) {
    // A button pressed by a key that is still down would be pressed on and on.
    event.preventDefault();
  }
}
