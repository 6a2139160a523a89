import { lookUp } from '../../lookUp.ts';

/** Marks the tools that run on the user's computer. */
export const LOCAL_TOOL_PREFIX = 'mcp__qd_local__';

const TOOL_NAME_MAP: Readonly<Record<string, string>> = {
  bash: 'Bash',
  shell: 'Bash',
  exec: 'Bash',
  read: 'Read',
  notebookread: 'NotebookRead',
  write: 'Write',
  edit: 'Edit',
  multiedit: 'MultiEdit',
  notebookedit: 'NotebookEdit',
  apply_patch: 'apply_patch',
  glob: 'Glob',
  grep: 'Grep',
  ls: 'LS',
  webfetch: 'WebFetch',
  websearch: 'WebSearch',
  bash_output: 'BashOutput',
  kill_shell: 'KillShell',
};

/** The tools that change files, by their canonical names. */
export const EDIT_TOOLS: ReadonlySet<string> = new Set([
  'Edit',
  'MultiEdit',
  'Write',
  'NotebookEdit',
  'apply_patch',
]);

/**
 * One name for a tool that agents call by several. An unknown name comes back unchanged, a missing
 * one as an empty text.
 */
export function normalizeToolName(name = ''): string {
  const ownName = name.startsWith(LOCAL_TOOL_PREFIX) ? name.slice(LOCAL_TOOL_PREFIX.length) : name;
  return lookUp(TOOL_NAME_MAP, ownName.toLowerCase()) ?? name;
}
