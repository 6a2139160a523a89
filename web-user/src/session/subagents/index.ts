// How subagents look wherever they show: their colours, names and signs, and their rows in a chat.

export { usePlanOwner } from './planOwner.ts';
export { SubagentAvatar } from './SubagentAvatar.tsx';
export { SubagentRowEnvProvider, subagentRowRenderers } from './SubagentRow.tsx';
export { subagentsFeature } from './subagentsFeature.ts';
export { useSubagentDrawer } from './useSubagentDrawer.tsx';
export { subagentTexts } from './subagentTexts.ts';
export { useSubagentViews } from './useSubagentViews.ts';
export type { DecoratedSubagentView } from './decorateSubagentView.ts';
