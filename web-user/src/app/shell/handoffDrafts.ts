import type { StagedFile } from '../heldThreads.ts';

/** What was written on the new-task page and not sent. The session's composer takes it over. */
export interface HandoffDraft {
  text: string;
  files: readonly StagedFile[];
  /** Says why it wasn't sent. */
  notice?: string;
}

/** Files live as long as the page, and so do the drafts that hold them. */
const drafts = new Map<string, HandoffDraft>();

export function handoffDraft(sessionId: string, draft: HandoffDraft): void {
  drafts.set(sessionId, draft);
}

export function getHandoffDraft(sessionId: string): HandoffDraft | undefined {
  return drafts.get(sessionId);
}

export function dropHandoffDraft(sessionId: string): void {
  drafts.delete(sessionId);
}
