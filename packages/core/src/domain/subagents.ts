import type { TextPair } from '../text.ts';
import type { SubagentStatus } from '../timeline/subagents.ts';

/** A session's top-level subagents, in the order in which they appeared. */
export interface SubagentsState {
  readonly ids: readonly string[];
  /** By tool call id. */
  readonly byId: Readonly<Record<string, SubagentView>>;
}

export interface SubagentView {
  /** The id of the tool call that started it. */
  id: string;
  seq?: number;
  /** From 1. Gives the subagent its colour and name. */
  order: number;
  task: string;
  /** Set when nothing describes the task, so that views can show its stand-in in their language. */
  taskMsg?: TextPair;
  brief: string;
  model: string;
  effort?: string;
  status: SubagentStatus;
  /** Works on after the turn that started it has ended. */
  background: boolean;
  steps: SubagentStep[];
  files: SubagentFile[];
  result?: string;
  /** Epoch milliseconds, as in the steps. */
  startedAt?: number;
  endedAt?: number;
}

export interface SubagentStep {
  key: string;
  kind: SubagentStepKind;
  text: string;
  status: 'run' | 'failed' | 'done';
  startedAt?: number;
  endedAt?: number;
  mentions?: unknown[];
}

export type SubagentStepKind =
  | 'agent'
  | 'warn'
  | 'edit'
  | 'read'
  | 'run'
  | 'search'
  | 'web'
  | 'shot'
  | 'other';

export interface SubagentFile {
  path: string;
  add?: number;
  del?: number;
}

export const EMPTY_SUBAGENTS: SubagentsState = { ids: [], byId: {} };
