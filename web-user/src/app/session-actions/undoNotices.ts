import { onePer } from '@qd/core/onePer.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { translate } from '#kit/text/language.ts';
import type { PushToast } from '#kit/ui/index.ts';
import { sidebarTexts } from '../session-lists/index.ts';

/** What was just done, and the way back. */
export interface UndoNotice {
  msg: string;
  /** Resolves to whether it has been taken back. */
  undo: () => Promise<boolean>;
}

export interface UndoNotices {
  readonly cur: UndoNotice | null;
  /** Places in view that show the notice. */
  readonly hosts: number;
}

/** One for each workspace. */
export const undoNoticeStore = onePer((_sync: object) =>
  createStore<UndoNotices>({ cur: null, hosts: 0 }),
);

/** Offers the way back where the user sees it: in the sidebar, or without one in a toast. */
export function offerUndo(
  { sync, toast }: { sync: object; toast: PushToast },
  notice: UndoNotice,
): void {
  const { getState, setState } = undoNoticeStore(sync);
  if (getState().hosts > 0) setState({ cur: notice });
  else toast(notice.msg, { action: undoAction(toast, notice) });
}

/** Says how it went, once that is known. After a failure, the way back is offered again. */
export async function takeBack(
  toast: PushToast,
  notice: UndoNotice,
  say: (text: string) => void,
): Promise<void> {
  if (await notice.undo()) say(translate(sidebarTexts.undoneSaid));
  else
    toast(translate(sidebarTexts.undoFailed), { error: true, action: undoAction(toast, notice) });
}

const undoAction = (toast: PushToast, notice: UndoNotice) => ({
  label: translate(sidebarTexts.undo),
  onClick: () => void takeBack(toast, notice, (text) => toast(text)),
});
