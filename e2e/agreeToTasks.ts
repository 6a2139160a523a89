import type { Page } from 'playwright';

/** What a new user agrees to before the first task, the second only where there is a cloud server. */
const QUESTIONS = ['Full access by default', 'Turn on admin access on cloud server'];

/** Answers them by keyboard, so that the task begins. */
export async function agreeToTasks(page: Page, count = QUESTIONS.length): Promise<void> {
  for (const name of QUESTIONS.slice(0, count)) {
    const dialog = page.getByRole('dialog', { name });
    await dialog.getByRole('button', { name: 'Got it — start the task' }).press('Enter');
  }
}
