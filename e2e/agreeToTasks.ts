import type { Page } from 'playwright';

/** Answers by keyboard what a new user agrees to before the first task begins. */
export async function agreeToTasks(page: Page): Promise<void> {
  const dialog = page.getByRole('dialog', { name: 'Full access by default' });
  const start = dialog.getByRole('button', { name: 'Got it — start the task' });
  await start.waitFor();
  // What is pressed in its first moment may have been meant for the composer, and does nothing.
  while (await start.isVisible()) await page.keyboard.press('Enter');
}
