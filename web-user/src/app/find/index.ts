export { FindBar, type FindBarProps } from './FindBar.tsx';
export { findInLines, FindableText } from './FindableText.tsx';
export { findTexts } from './findTexts.ts';
export type { FindTarget } from './findTarget.ts';
export { focusRow } from './focusRow.ts';
