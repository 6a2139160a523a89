import type { Page } from 'playwright';

/** Answers what a new user is asked before the first task, by keyboard, until it goes out. */
export async function agreeToTasks(page: Page): Promise<void> {
  const start = page.getByRole('button', { name: 'Got it — start the task' });
  await start.waitFor();
  while (await start.isVisible()) {
    await start.press('Enter');
    // The next question takes the place of this one, or none does.
    await page.waitForTimeout(300);
  }
}
