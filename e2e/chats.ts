import type { LocalService } from '@qd/local-service';
import type { Page } from 'playwright';
import { agreeToTasks } from './agreeToTasks.ts';

/** Sends the first message of a new chat from the home page. Returns the id of the chat, once it is open. */
export async function startChat(page: Page, text: string): Promise<string> {
  const composer = page.getByRole('textbox', { name: 'Message' });
  await composer.fill(text);
  await composer.press('Enter');
  const opened = page.getByRole('button', { name: /^Rename chat/ }).waitFor();
  // Asked before the user's first task alone.
  await Promise.race([agreeToTasks(page), opened]);
  await opened;
  return page.url().split('/').at(-1)!;
}

/** The user's messages as the service has stored them. */
export function storedTexts({ state }: LocalService, sessionId: string): (string | undefined)[] {
  return state.sessions.get(sessionId)!.events.flatMap(({ type, payload }) => {
    const { role, text } = payload as { role?: string; text?: string };
    return type === 'message' && role === 'user' ? [text] : [];
  });
}
