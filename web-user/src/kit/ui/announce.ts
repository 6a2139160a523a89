import { useEffect } from 'react';
import { placeInReach } from '../page/placeInReach.ts';

/** Whoever presses a key hears first what has the focus now, and then what came of it. */
const SETTLE_MS = 300;
/** It is read out from the moment it stands there. Later it would only be met again while reading. */
const KEPT_MS = 2000;

let unsaid: string[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Says in a few words by ear what the eye sees happen away from the focus. All short news of the page
 * pass through this one polite line, one after the other. Returns what takes back words that weren't said
 * yet.
 */
export function announce(text: string): () => void {
  const words = text.replaceAll(/\s+/g, ' ').trim();
  if (words && !unsaid.includes(words)) unsaid.push(words);
  lineInReach();
  timer ??= setTimeout(sayAll, SETTLE_MS);
  return () => {
    unsaid = unsaid.filter((other) => other !== words);
  };
}

/** Forgets what hasn't been said yet. */
export function stopAnnouncing(): void {
  clearTimeout(timer);
  timer = undefined;
  unsaid = [];
}

/** Says a text when it comes, and again whenever it changes. */
export function useAnnouncement(text: string | false | null | undefined): void {
  useEffect(() => {
    if (text) announce(text);
  }, [text]);
}

function sayAll(): void {
  const { line, isNew } = lineInReach();
  // Only what is added to a line that was there before is read out.
  timer = isNew ? setTimeout(sayAll, SETTLE_MS) : undefined;
  if (isNew) return;

  const said = unsaid.map((text) => {
    const item = document.createElement('p');
    item.textContent = text;
    return item;
  });
  unsaid = [];
  line.append(...said);
  setTimeout(() => said.forEach((item) => item.remove()), KEPT_MS);
}

/** Each open dialog has a line of its own. */
function lineInReach(): { line: Element; isNew: boolean } {
  const place = placeInReach();
  const known = place.querySelector(':scope > .announced');
  if (known) return { line: known, isNew: false };

  const line = document.createElement('div');
  line.className = 'announced sr-only';
  line.role = 'log';
  line.dataset.copy = 'exclude';
  // Below the interface it would make the window scroll.
  line.style.top = '0';
  place.append(line);
  return { line, isNew: true };
}
