import { lookUp } from '@qd/core/lookUp.ts';

// A combination is written as modifiers and one key, such as `Mod+Shift+P` or `Alt+Up`. `Mod` is
// Command on a Mac and Ctrl elsewhere, `Digit` any digit from 1 to 9. It is compared with the key
// that is pressed, never with the character that comes of it, so it works on every keyboard layout.

export type ShortcutOs = 'mac' | 'win';

export interface KeyCombo {
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  meta: boolean;
  /** The physical key, as key events name it, or `Digit`. */
  code: string;
}

const CODES: Readonly<Record<string, string>> = {
  '[': 'BracketLeft',
  ']': 'BracketRight',
  '/': 'Slash',
  ',': 'Comma',
  '\\': 'Backslash',
  ';': 'Semicolon',
  '`': 'Backquote',
  '.': 'Period',
  Esc: 'Escape',
  Up: 'ArrowUp',
  Down: 'ArrowDown',
  Left: 'ArrowLeft',
  Right: 'ArrowRight',
};

const MAC_LABELS: Readonly<Record<string, string>> = {
  Enter: '⏎',
  Up: '↑',
  Down: '↓',
  Left: '←',
  Right: '→',
};

export function detectOs({
  platform,
  userAgent,
}: Pick<Navigator, 'platform' | 'userAgent'> = navigator): ShortcutOs {
  return /Mac|iPhone|iPad/.test(platform || userAgent) ? 'mac' : 'win';
}

export function parseCombo(combo: string, os: ShortcutOs): KeyCombo {
  const { modifiers, key } = split(combo);
  const has = (name: string) => modifiers.includes(name);
  const rest = { shift: has('Shift'), code: codeOf(key) };
  if (os === 'mac') return { ctrl: has('Ctrl'), alt: has('Alt'), meta: has('Mod'), ...rest };

  // Where `Mod` is Ctrl already, Alt stands for the Ctrl beside it.
  const hasBoth = has('Mod') && has('Ctrl');
  return { ctrl: has('Mod') || has('Ctrl'), alt: has('Alt') || hasBoth, meta: false, ...rest };
}

/** The combination as the user's keyboard has it: `⇧⌘P` or `Ctrl+Shift+P`. */
export function formatCombo(combo: string, os: ShortcutOs): string {
  const { ctrl, alt, shift, meta } = parseCombo(combo, os);
  const { key } = split(combo);
  const label = key === 'Digit' ? '1–9' : key;
  if (os === 'mac') {
    const symbols = [ctrl && '⌃', alt && '⌥', shift && '⇧', meta && '⌘'];
    return [...symbols, lookUp(MAC_LABELS, key) ?? label].filter(Boolean).join('');
  }
  return [ctrl && 'Ctrl', alt && 'Alt', shift && 'Shift', label].filter(Boolean).join('+');
}

/** Equal for combinations of the same keys: `sm:KeyN` is Shift, Command and N. */
export function comboSignature({ ctrl, alt, shift, meta, code }: KeyCombo): string {
  return `${ctrl ? 'c' : ''}${alt ? 'a' : ''}${shift ? 's' : ''}${meta ? 'm' : ''}:${code}`;
}

/** Without Ctrl, Alt or Command, the key may be meant for the text or control that has the focus. */
export function isPlainKey({ ctrl, alt, meta }: KeyCombo): boolean {
  return !ctrl && !alt && !meta;
}

type KeyPress = Pick<KeyboardEvent, 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey' | 'code'>;

export function matchesCombo(event: KeyPress, combo: KeyCombo): boolean {
  return (
    event.ctrlKey === combo.ctrl &&
    event.altKey === combo.alt &&
    event.shiftKey === combo.shift &&
    event.metaKey === combo.meta &&
    (event.code === combo.code || digitOf(event, combo) !== undefined)
  );
}

/** Which digit was pressed for a combination with any of them. */
export function digitOf({ code }: Pick<KeyPress, 'code'>, combo: KeyCombo): number | undefined {
  const digit = combo.code === 'Digit' ? /^Digit([1-9])$/.exec(code)?.[1] : undefined;
  return digit === undefined ? undefined : Number(digit);
}

const MODIFIERS: Readonly<Record<string, string>> = {
  mod: 'Mod',
  ctrl: 'Ctrl',
  control: 'Ctrl',
  alt: 'Alt',
  option: 'Alt',
  shift: 'Shift',
};
const KEYS: Readonly<Record<string, string>> = {
  esc: 'Esc',
  escape: 'Esc',
  enter: 'Enter',
  return: 'Enter',
  tab: 'Tab',
  up: 'Up',
  down: 'Down',
  left: 'Left',
  right: 'Right',
  arrowup: 'Up',
  arrowdown: 'Down',
  arrowleft: 'Left',
  arrowright: 'Right',
};

/** Brings keys that features write freely, such as `mod+enter`, into the form used here. */
export function normalizeKeys(keys: string): string {
  const { modifiers, key } = split(keys);
  return [
    ...modifiers.map((name) => lookUp(MODIFIERS, name.toLowerCase()) ?? name),
    lookUp(KEYS, key.toLowerCase()) ?? (key.length === 1 ? key.toUpperCase() : key),
  ].join('+');
}

function split(combo: string): { modifiers: string[]; key: string } {
  const modifiers = combo.split('+');
  const key = modifiers.pop() ?? '';
  return { modifiers, key };
}

function codeOf(key: string): string {
  if (/^[A-Z]$/.test(key)) return `Key${key}`;
  if (/^\d$/.test(key)) return `Digit${key}`;
  return lookUp(CODES, key) ?? key;
}

// Combinations that a browser keeps for itself. It may still pass some of them on.
const BROWSER_RESERVED: Readonly<Record<ShortcutOs, ReadonlySet<string>>> = {
  mac: new Set([
    'm:KeyN',
    'sm:KeyN',
    'm:KeyT',
    'sm:KeyT',
    'm:KeyW',
    'sm:KeyW',
    'm:KeyQ',
    'm:Digit',
    'c:Tab',
    'cs:Tab',
    'sm:BracketLeft',
    'sm:BracketRight',
    'am:ArrowLeft',
    'am:ArrowRight',
    'm:BracketLeft',
    'm:BracketRight',
    'm:KeyL',
  ]),
  win: new Set([
    'c:KeyN',
    'cs:KeyN',
    'c:KeyT',
    'cs:KeyT',
    'c:KeyW',
    'cs:KeyW',
    'c:Digit',
    'c:Tab',
    'cs:Tab',
    'a:ArrowLeft',
    'a:ArrowRight',
    'c:KeyL',
    'c:BracketLeft',
    'c:BracketRight',
    'cs:KeyI',
    'c:KeyU',
  ]),
};

export function isBrowserReserved(combo: string, os: ShortcutOs): boolean {
  return BROWSER_RESERVED[os].has(comboSignature(parseCombo(combo, os)));
}
