// Whether the user is writing right now. What opens or goes by itself asks before it moves the focus,
// and no letter lands where it wasn't meant to.

/** Longer than the pause between two words. */
const PAUSE_MS = 2_000;
const TEXT_FIELDS =
  'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type="radio"], [type="checkbox"], [type="button"], [type="submit"], [type="file"], [type="range"])';

let writtenIn: EventTarget | null = null;
let writtenMs = -Infinity;
/** When the user last did something else than writing. */
let pressedMs = -Infinity;

/**
 * Follows what the user does, and drops the keys that were meant for a field which has gone by itself.
 * Returns the undo.
 */
export function watchWriting(): () => void {
  const listeners = new AbortController();
  const asFirst = { capture: true, signal: listeners.signal };
  window.addEventListener(
    'input',
    ({ target, timeStamp }) => {
      if (!(target instanceof Element) || !target.matches(TEXT_FIELDS)) {
        // A slider or a box was moved, which writes nothing.
        pressedMs = timeStamp;
        return;
      }
      writtenIn = target;
      writtenMs = timeStamp;
    },
    asFirst,
  );
  // Assistive technology clicks without a pointer.
  for (const type of ['pointerdown', 'click'] as const) {
    window.addEventListener(type, ({ timeStamp }) => void (pressedMs = timeStamp), asFirst);
  }
  window.addEventListener(
    'keydown',
    (event) => {
      const { key, timeStamp, ctrlKey, metaKey, altKey } = event;
      const isShortcut = ctrlKey || metaKey || altKey;
      const isOfText = (key.length === 1 && !isShortcut) || /^(Enter|Escape|Backspace)$/.test(key);
      if (isOfText && isNowhere(event.target) && isCutOff()) {
        event.preventDefault();
        event.stopImmediatePropagation();
      }
      // A shortcut that writes, such as the one for pasting, is followed by what it has written.
      if (isShortcut || /^(Enter|Escape|Tab)$/.test(key)) pressedMs = timeStamp;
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

/** The user's last act was a letter: whatever opens now wasn't asked for just now. */
export function isAmidText(): boolean {
  return writtenMs > pressedMs && writtenIn === document.activeElement;
}

/** The user's last act was a letter in there: what closes now closes by itself. */
export function isAmidTextIn(element: Element): boolean {
  return writtenMs > pressedMs && writtenIn instanceof Element && element.contains(writtenIn);
}

/** The field has gone in the middle of a text, and the next letter is on its way. */
function isCutOff(): boolean {
  if (writtenMs <= pressedMs || !(writtenIn instanceof Element)) return false;
  return !writtenIn.isConnected || writtenIn.matches(':disabled') || !writtenIn.checkVisibility();
}

/**
 * The page as a whole gets the focus in place of what led to it. What has just become inert loses it with
 * the next frame.
 */
function isNowhere(focused: EventTarget | null): boolean {
  if (!focused || focused === document.body) return true;
  return focused instanceof Element && focused.matches('main, [inert], [inert] *');
}

/**
 * Nothing has the focus: what had it has gone, and the user hasn't turned to anything else. A user who
 * was writing there writes on, and nothing may take the focus then.
 */
export function isFocusLost(): boolean {
  return isNowhere(document.activeElement) && !isCutOff();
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
