/*
 * Draws a subagent's tab by passing its `toolCallId` to the session page's `render`, and draws
 * nothing without that session's context.
 */
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { textOrEmpty } from '@qd/core/json.ts';
import { useSessionDrawerContext } from './context.ts';

/** One subagent of the session. */
export function SubagentTabView({ sessionId, params }: DrawerTabProps) {
  const { agents } = useSessionDrawerContext(sessionId) ?? {};
  return agents?.render(textOrEmpty(params.toolCallId)) ?? null;
}
