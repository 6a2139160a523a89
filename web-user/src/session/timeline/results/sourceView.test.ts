import { expect, it } from 'vitest';
import { sourceView } from './sourceView.ts';

it.each([
  [{ kind: 'file', url: 'docs/guide.md', title: 'Guide' }, 'Guide', 'G', 'docs'],
  [{ kind: 'file', url: 'read.me' }, 'read.me', 'R', ''],
  [{ kind: 'file', url: '/x' }, 'x', 'X', ''],
  [{ kind: 'web', url: 'https://www.a.dev/b', title: ' 说明' }, ' 说明', 'A', 'a.dev'],
  [{ url: 'somewhere', title: ' 说明' }, ' 说明', '说', ''],
  [{}, '', '·', ''],
])('%o is shown as "%s", "%s", "%s"', (source, title, letter, place) => {
  expect(sourceView(source)).toMatchObject({ title, letter, place });
});
