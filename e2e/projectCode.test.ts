import { expect, it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

it('leads from a project’s latest commit to the file that it changed, and on to the others', async () => {
  const app = await openWebApp({ withSamples: true });
  onTestFinished(app.close);
  const page = await app.signIn('/projects/p_tea_shop');

  const card = page.getByRole('region', { name: 'Commits to main' });
  await card.getByRole('link', { name: '补上总价的测试' }).click();
  await page.getByRole('link', { name: 'test/orders.test.js' }).click();
  const source = page.getByRole('region', { name: 'test/orders.test.js' });
  await source.getByText('import').first().waitFor();

  const tree = page.getByRole('tree', { name: 'Files' });
  await tree.getByRole('treeitem', { name: 'src' }).click();
  await page.getByRole('list', { name: 'Files' }).getByText('server.js').click();
  await page
    .getByRole('region', { name: 'src/server.js' })
    .getByText('createServer')
    .first()
    .waitFor();
  const selected = tree.getByRole('treeitem', { selected: true });
  await expect.poll(() => selected.textContent()).toBe('server.js');
});
