import { useEffect, useReducer } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { onAppReset } from '#app/appReset.ts';
import { useShellActions } from '#app/shell/index.ts';
import type { ComposerMemory } from '../composer/index.ts';

/** What the user has written on the new-task page and not sent, whatever they look at meanwhile. */
export interface UnsentDraft extends ComposerMemory {
  /** A composer belongs to one draft for its life. */
  readonly id: number;
  readonly userId: string;
}

/** One per app. It is never stored, and gone with the page. */
const drafts = new WeakMap<AppServices, UnsentDraft>();
let lastId = 0;

export function useUnsentDraft(userId: string): UnsentDraft {
  const app = useAppServices();
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const { pendingNew } = useShellActions();

  // Another message takes the place of one that couldn't be sent, which comes back to the composer.
  useEffect(() => {
    let last = pendingNew.get();
    return pendingNew.subscribe(() => {
      const replaced = last;
      last = pendingNew.get();
      if (replaced?.status !== 'failed' || replaced.fromHeld || !last) return;
      if (last.clientMsgId === replaced.clientMsgId) return;
      const { text, staged } = replaced;
      beginDraft(app, { userId, text, files: staged.map(({ file }) => file) });
      redraw();
    });
  }, [app, userId, pendingNew]);

  const draft = drafts.get(app);
  return draft?.userId === userId ? draft : beginDraft(app, { userId, text: '', files: [] });
}

function beginDraft(app: AppServices, fields: Omit<UnsentDraft, 'id'>): UnsentDraft {
  lastId += 1;
  const draft = { id: lastId, ...fields };
  drafts.set(app, draft);
  return draft;
}

/** Forgets the draft when the user signs out. Returns the undo. */
export function forgetDraftOnReset(app: AppServices): () => void {
  return onAppReset(app, () => drafts.delete(app));
}
