import { setTimeout as sleep } from 'node:timers/promises';

export interface PasteWatch {
  /** Call it when the user pastes. */
  note: () => void;
  /** Whether that was just now: what lies in the clipboard at other times is not for the page. */
  hasPasted: () => Promise<boolean>;
}

const JUST_NOW_MS = 3000;
/** The page may be faster than the news of the paste that it answers. */
const NEWS_MS = 300;

export function createPasteWatch(): PasteWatch {
  let lastMs = -Infinity;
  const isJustNow = (): boolean => performance.now() - lastMs < JUST_NOW_MS;

  return {
    note() {
      lastMs = performance.now();
    },
    async hasPasted() {
      if (!isJustNow()) await sleep(NEWS_MS);
      return isJustNow();
    },
  };
}
