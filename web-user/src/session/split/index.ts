// Several chats side by side, for the pages in the panes and for what puts chats there.

export { IdleMount } from './IdleMount.tsx';
export { placeSessionInSplit } from './placeSession.ts';
export type { SessionPane } from './sessionPane.ts';
export { useSplitView } from './splitContext.ts';
export { splitFeature } from './splitFeature.tsx';
export { SplitGrid } from './SplitGrid.tsx';
export { SplitLayoutPicker } from './SplitLayoutPicker.tsx';
