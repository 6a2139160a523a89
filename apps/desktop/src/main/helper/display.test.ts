/*
 * Holds the one-line form of names and paths, and the verdict on which folders are too broad, to
 * fixed examples. A row without a platform or home runs as Linux with `/home/corp/bob`, so the
 * parents of that home count as too broad while `/home/corp/bo`, a mere prefix of its name, does
 * not.
 */
import { expect, it } from 'vitest';
import { displayPath, displayText } from './display.ts';
import { tooBroad } from './tooBroad.ts';

it.each([
  ['  two\n words\u202Egnp ', 'two words gnp'],
  ['x'.repeat(70), `${'x'.repeat(59)}…`],
  ['😀'.repeat(60), '😀'.repeat(60)],
  ['❤️ love', '❤️ love'],
  // Zero width, invisible or a filler: a name of these would show as nothing.
  ['\u200B\u2060\u00AD\u3164\u061C\uFE0F', '?'],
  [undefined, '?'],
])('shows the name %j as %j', (text, shown) => {
  // Length counts code points: 60 emoji are 120 UTF-16 units and still fit, while 70 letters
  // become 59 and the ellipsis.
  expect(displayText(text, '?')).toBe(shown);
});

it('keeps both ends of a long path', () => {
  const path = `/home/${'a'.repeat(200)}/.ssh`;
  // Of 60 characters one is the ellipsis. The head gets ceil(59 × 0.4) = 24, `/home/` and 18
  // letters; the tail gets 35, 30 letters and `/.ssh`.
  expect(displayPath(path, 60)).toBe(`/home/${'a'.repeat(18)}…${'a'.repeat(30)}/.ssh`);
  expect(displayPath(path, path.length)).toBe(path);
});

it.each<[folder: string, isTooBroad: boolean, platform?: NodeJS.Platform, home?: string]>([
  ['/', true],
  ['/tmp', true],
  ['/home/corp', true],
  ['/home/corp/bob/', true],
  ['/home/corp/bob/code', false],
  ['/home/corp/bo', false],
  ['/srv/www', false],
  ['/Library/Caches', true, 'darwin', '/Users/bob'],
  ['/private/tmp', true, 'darwin', '/Users/bob'],
  ['/private/tmp/trial', false, 'darwin', '/Users/bob'],
  ['D:\\', true, 'win32', 'C:\\Users\\Bob'],
  ['C:\\users', true, 'win32', 'C:\\Users\\Bob'],
  ['C:\\Users\\Bob', true, 'win32', 'C:\\Users\\Bob'],
  ['C:\\Users\\Bob\\code', false, 'win32', 'C:\\Users\\Bob'],
  ['D:\\work\\code', false, 'win32', 'C:\\Users\\Bob'],
])('%s is too broad: %s', (folder, isTooBroad, platform = 'linux', home = '/home/corp/bob') => {
  expect(tooBroad(folder, home, platform)).toBe(isTooBroad);
});
