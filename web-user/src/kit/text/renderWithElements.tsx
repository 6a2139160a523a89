import { Fragment, type ReactNode } from 'react';

/** A text with elements in place of `{name}`. A name without an element stays as it is. */
export function renderWithElements(
  text: string,
  elements: Readonly<Record<string, ReactNode>>,
): ReactNode {
  return text.split(/(\{\w+\})/).map((part, index) => {
    const name = part.slice(1, -1);
    const isFilled = part.startsWith('{') && Object.hasOwn(elements, name);
    return <Fragment key={index}>{isFilled ? elements[name] : part}</Fragment>;
  });
}
