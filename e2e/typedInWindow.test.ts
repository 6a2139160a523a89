import { expect, it, onTestFinished } from 'vitest';
import { openWindowApp } from './desktop-app/openWindowApp.ts';

it('finds again in the app’s own window what was typed before it was quit, or crashed', async () => {
  const app = await openWindowApp({ withSamples: true });
  onTestFinished(() => app.close());
  let page = await app.signIn();
  const composer = () => page.locator('[data-kb=composer]');
  for (const how of ['quit', 'killed'] as const) {
    await page.getByPlaceholder('Do anything').waitFor();
    await composer().fill(`Before it was ${how}`);
    // What was typed in the last half second may be lost in a crash.
    await page.waitForTimeout(how === 'killed' ? 700 : 0);
    page = await app.restart(how);
    await page.getByPlaceholder('Do anything').waitFor();
    await expect.poll(() => composer().inputValue()).toBe(`Before it was ${how}`);
  }
});
