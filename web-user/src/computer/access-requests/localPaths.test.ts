import { expect, it } from 'vitest';
import { normalizeLocalPath, sameLocalPath } from './localPaths.ts';

it.each([
  ['/home/dev/./a//b/../c', '/home/dev/a/c'],
  ['/../..', '/'],
  ['~/', '~'],
  ['~/../x', '~/x'],
  ['~other/x', '~other/x'],
  ['C:\\Users\\dev\\.ssh', 'C:/Users/dev/.ssh'],
  ['../../a/..', '../..'],
  ['a\\b', 'a\\b'],
])('shortens %s to %s', (path, short) => expect(normalizeLocalPath(path)).toBe(short));

it.each([
  { a: '~/.ssh/config', b: '/Users/dev/.ssh/config', same: true },
  { a: 'c:\\Users\\dev\\.ssh\\config', b: '~/.ssh/config', same: true },
  { a: '~', b: '/root', same: true },
  { a: '~/.ssh/config', b: '~/.ssh/id_rsa', same: false },
  { a: '/home/ann/.ssh', b: '/home/bo/.ssh', same: false },
  { a: '~/etc', b: '/etc', same: false },
  { a: '~/x', b: '/rooted/x', same: false },
])('$a and $b: $same', ({ a, b, same }) => {
  expect([sameLocalPath(a, b), sameLocalPath(b, a)]).toEqual([same, same]);
});
