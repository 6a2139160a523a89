import type { Page } from 'playwright';
import { expect, vi } from 'vitest';
import { inUse, isPhone, LIMIT_MS, press, sees, sleep, writeIn } from './hand.ts';
import type { Desk, Window } from './openDesk.ts';
import { lookAround, nameOf, type Moment, type Told } from './user.ts';

// The side chat beside a chat. Its questions last as long as the page; what is half-written there belongs
// to the chat, in all windows.

/** How long a question may wait for the answer to the last one. */
const TAKEN_MS = 5_000;

const aside = (page: Page) =>
  inUse(page, page.getByRole('region', { name: 'Temporary side chat' }));
const fieldIn = (page: Page) => aside(page).getByRole('textbox', { name: 'Side chat messages' });

async function openAside(page: Page): Promise<boolean> {
  if (await aside(page).isVisible()) return true;
  if (isPhone(page)) {
    await press(page.getByRole('button', { name: 'Chat actions' }));
    await press(page.getByRole('menuitem', { name: 'New side chat' }));
  } else await page.keyboard.press('Control+Alt+S');
  return sees(aside(page));
}

/** On a phone it covers the page. */
async function hideAside(page: Page): Promise<void> {
  if (isPhone(page)) await press(page.getByRole('button', { name: 'Hide right panel' }));
  else await page.keyboard.press('Control+Alt+S');
}

/** Writes on in the side chat, asks what stands there if that is wanted, and leaves it open or not. */
export async function writeAside(moment: Moment, isAsking: boolean): Promise<void> {
  const { window, told, newText, n, note } = moment;
  const { page } = window;
  if (!(await lookAround(moment)) || !window.chat || !(await openAside(page))) return;
  const { chat } = window;
  const field = fieldIn(page);
  // What the service has forgotten is gone, but for what it never got.
  const again = aside(page).getByRole('button', { name: 'Open again' });
  if (await again.isVisible()) {
    note('opens the side chat again');
    await press(again);
    await sleep(500);
    window.asked.delete(chat);
    const [half = '', now] = [told.beside.get(chat), await field.inputValue()];
    if (!now.includes(half)) told.ignored.push(`“${half}” beside “${chat}”`);
    told.beside.set(chat, now);
  }
  const text = newText();
  if ((await sees(field.and(page.locator(':read-write')))) && (await writeIn(field, text))) {
    const whole = (told.beside.get(chat) ?? '') + text;
    told.beside.set(chat, whole);
    note(`writes “${whole}” beside “${chat}”`);
    if (isAsking) await ask(moment, chat, whole);
  }
  if (!isPhone(page) && n % 2 === 0) return;
  note('hides the side chat');
  await hideAside(page);
}

async function ask({ window, told, note }: Moment, chat: string, whole: string): Promise<void> {
  const { page, asked } = window;
  await sleep(100);
  const send = aside(page).getByRole('button', { name: 'Send side chat message' });
  if (isPhone(page)) await press(send);
  else await page.keyboard.press('Enter');
  // It stands there until the service has taken it.
  const isTaken = async () => (await fieldIn(page).inputValue()) === '';
  if (await vi.waitUntil(isTaken, TAKEN_MS).catch(() => false)) {
    note('Enter');
    asked.set(chat, (asked.get(chat) ?? '') + whole);
    told.beside.delete(chat);
  } else note('Enter, and it stands there still');
}

/** Whatever was written beside a chat stands there once, asked or not. */
export async function expectAsides(desk: Desk, window: Window, told: Told): Promise<void> {
  const { page, asked } = window;
  for (const chat of desk.chats()) {
    const name = nameOf(told, chat)!;
    const half = told.beside.get(name) ?? '';
    const written = (asked.get(name) ?? '') + half;
    if (!written) continue;
    await page.evaluate((to) => location.assign(to), `#/sessions/${chat.id}`);
    await sees(page.getByRole('main').getByText(name), LIMIT_MS);
    const questions = aside(page).locator('.side-chat-me > div');
    await vi.waitFor(async () => {
      // Where it was left open, it may come just as the keys close it.
      expect(await openAside(page)).toBe(true);
      const standing = [...(await questions.allInnerTexts()), await fieldIn(page).inputValue()];
      // Where the service has forgotten what was asked, the next opening begins anew.
      expect(desk.hasRestarted() ? [written, half] : [written], `beside “${name}”`).toContain(
        standing.join(''),
      );
    }, LIMIT_MS);
    await hideAside(page);
  }
}
