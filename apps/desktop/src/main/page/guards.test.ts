import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { fakeFrame } from '@qd/shell/testing/fakePage.ts';
import { expect, it } from 'vitest';
import { installFallbackGuard, markGuarded } from './guards.ts';

it('holds every page that has no guards of its own', async () => {
  const lines: string[] = [];
  const shell = createFakeShell();
  await shell.app.whenReady();
  shell.app.on('page-created', (page) => installFallbackGuard(page, (line) => lines.push(line)));
  const { page } = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  const frame = fakeFrame('https://a.test/', page.mainFrame);

  page.requestWindow('https://b.test/secret');
  expect(page.navigate('https://b.test/secret')).toBe(false);
  expect(page.navigate('not an address', frame)).toBe(false);
  expect(page.navigate('devtools://devtools/bundled/a.html')).toBe(true);
  expect(lines).toEqual([
    '[guard] 拒绝新窗口（window）：https://b.test',
    '[guard] 拦下未登记守卫的导航（window）：https://b.test',
    '[guard] 拦下未登记守卫的导航（window）：地址不合法',
  ]);

  markGuarded(page);
  expect(page.navigate('https://b.test/')).toBe(true);
});
