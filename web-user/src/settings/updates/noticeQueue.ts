/*
 * Passes notices to listeners and keeps those said while there are none.
 */
import { createListeners } from '@qd/core/listeners.ts';
import type { UpdateNotice } from './updateController.ts';

export interface NoticeQueue {
  say: (notice: UpdateNotice) => void;
  listen: (listener: (notice: UpdateNotice) => void) => () => void;
}

/** Passes notices on. What is said while nobody listens waits for the first who does. */
export function createNoticeQueue(): NoticeQueue {
  const listeners = createListeners<UpdateNotice>();
  let listenerCount = 0;
  let unheard: UpdateNotice[] = [];

  return {
    say(notice) {
      if (listenerCount === 0) unheard.push(notice);
      else listeners.emit(notice);
    },
    listen(listener) {
      const remove = listeners.add(listener);
      listenerCount += 1;
      // The queue is emptied before the first listener gets its notices, so a second one gets none
      // of them. Once the last listener is removed, the count is 0 and notices wait again.
      const waiting = unheard;
      unheard = [];
      for (const notice of waiting) listener(notice);
      return () => {
        remove();
        listenerCount -= 1;
      };
    },
  };
}
