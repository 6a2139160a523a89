import type { Page } from 'playwright';

/** Answers by keyboard what a new user agrees to before the first task begins. */
export async function agreeToTasks(page: Page): Promise<void> {
  const dialog = page.getByRole('dialog', { name: 'Full access by default' });
  await dialog.getByRole('button', { name: 'Got it — start the task' }).press('Enter');
}
