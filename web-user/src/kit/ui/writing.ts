// Whether the user is writing right now. What opens or goes by itself asks before it moves the focus.

/** Longer than the pause between two words. */
const PAUSE_MS = 2_000;
const TEXT_FIELDS =
  'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type="radio"], [type="checkbox"], [type="button"], [type="submit"], [type="file"], [type="range"])';

let writtenIn: EventTarget | null = null;
let writtenMs = -Infinity;
let pressedMs = -Infinity;

/** Follows what the user does. Returns the undo. */
export function watchWriting(): () => void {
  const listeners = new AbortController();
  const asFirst = { capture: true, signal: listeners.signal };
  window.addEventListener(
    'input',
    ({ target, timeStamp }) => {
      writtenIn = target;
      writtenMs = timeStamp;
    },
    asFirst,
  );
  window.addEventListener('pointerdown', ({ timeStamp }) => void (pressedMs = timeStamp), asFirst);
  window.addEventListener(
    'keydown',
    ({ key, timeStamp }) => {
      // A letter is followed by what it has written.
      if (key === 'Enter' || key === 'Escape') pressedMs = timeStamp;
    },
    asFirst,
  );
  return () => listeners.abort();
}

/** The focus is in a text, half-written or just begun, however long the user thinks about it. */
export function isWriting(): boolean {
  const field = document.activeElement;
  if (!field?.matches(TEXT_FIELDS)) return false;
  const text = 'value' in field ? field.value : field.textContent;
  return text !== '' || (field === writtenIn && performance.now() - writtenMs < PAUSE_MS);
}

/** The user's last act was a letter: what closes now closes by itself, and the next letter is on its way. */
export function isAmidText(): boolean {
  return writtenMs > pressedMs && document.activeElement?.matches(TEXT_FIELDS) === true;
}

/** By then a press that has led out of the field is over. */
const LEAVING_MS = 500;

/** Runs once the user no longer writes. Returns the undo. */
export function onceNotWriting(run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    if (isWriting()) return;
    stop();
    run();
  };
  function leave(): void {
    clearTimeout(timer);
    // The window may lose the focus and get it back.
    if (document.hasFocus()) timer = setTimeout(look, LEAVING_MS);
  }
  function stop(): void {
    clearTimeout(timer);
    window.removeEventListener('focusout', leave);
  }
  window.addEventListener('focusout', leave);
  return stop;
}
