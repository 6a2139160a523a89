/*
 * Recurses through arrays and `children` props and joins the strings and numbers without a
 * separator; text that a component renders itself is missed.
 */
import { isValidElement, type ReactNode } from 'react';

/** What a node says, without its elements. */
export function nodeText(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node);
  if (Array.isArray(node)) return node.map((member: ReactNode) => nodeText(member)).join('');
  if (isValidElement<{ children?: ReactNode }>(node)) return nodeText(node.props.children);
  return '';
}
