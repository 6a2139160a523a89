import type { DOMAttributes, KeyboardEvent } from 'react';

/** Makes a button of an element that must stay what it is, such as code or an image in a text. */
export function pressProps(onPress: () => void) {
  return {
    role: 'button',
    tabIndex: 0,
    onClick: onPress,
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Enter' && event.key !== ' ') return;
      event.preventDefault();
      onPress();
    },
  } satisfies DOMAttributes<Element> & { role: string; tabIndex: number };
}
