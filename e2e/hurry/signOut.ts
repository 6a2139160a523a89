import { expect, vi } from 'vitest';
import { LIMIT_MS, press, sees, showList, signInOf } from './hand.ts';
import { expectMessages } from './messages.ts';
import { PEOPLE, type Desk, type Window } from './openDesk.ts';
import type { Told } from './user.ts';

/** Each value begins with it. */
export const SECRET = 'hush-';

/** Finds what one of them has written, or a secret. */
const textOf = (...people: readonly string[]) =>
  new RegExp(`.{0,99}((${people.join('|')}) \\d|${SECRET}).{0,9}`);

/** Signs out. Whoever comes next finds nothing of it in the browser, nor has written in this account. */
export async function signOut(desk: Desk, { page }: Window, told: Told): Promise<void> {
  const others = PEOPLE.filter((name) => name !== desk.person());
  for (const window of desk.windows) {
    const shown = await window.page.locator('body').innerText();
    expect(textOf(...others).exec(shown)?.[0], 'shown to somebody else').toBe(undefined);
  }

  const gate = signInOf(page);
  const agree = page.getByRole('dialog').getByRole('button', { name: 'Sign out' });
  let isAsked = false;
  await vi.waitFor(async () => {
    await page.evaluate(() => void (location.hash = '/'));
    await showList(page);
    await press(page.getByRole('button', { name: /^Account: / }));
    await press(page.getByRole('menuitem', { name: 'Sign out' }));
    await sees(agree.or(gate));
    if (await agree.isVisible()) isAsked = await press(agree);
    expect(await sees(gate), 'signs out').toBe(true);
    // A page, a menu and a question may each take long on a busy machine.
  }, 3 * LIMIT_MS);
  for (const window of desk.windows) await signInOf(window.page).waitFor({ timeout: LIMIT_MS });
  // Asked only where something would be lost.
  if (!isAsked) await expectMessages(desk, told, LIMIT_MS);

  const stored = await page.evaluate(readStored);
  expect(textOf(...PEOPLE).exec(stored)?.[0], 'left to the next user').toBe(undefined);
  const strays = others.flatMap((name) =>
    desk.chats(name).flatMap(({ texts }) => texts.filter((text) => !text.includes(name))),
  );
  expect(strays, 'in the account of somebody else').toEqual([]);
}

/** All that the browser keeps for the app, as the page that runs this sees it. */
async function readStored(): Promise<string> {
  const settled = <Result>(request: IDBRequest<Result>) =>
    new Promise<Result>((resolve, reject) => {
      request.addEventListener('success', () => resolve(request.result));
      request.addEventListener('error', () => reject(request.error));
    });
  const found: unknown[] = [localStorage, sessionStorage].map(Object.entries);
  for (const { name } of await indexedDB.databases()) {
    const database = await settled(indexedDB.open(name!));
    for (const table of database.objectStoreNames) {
      const rows = database.transaction(table).objectStore(table);
      found.push(table, await settled(rows.getAllKeys()), await settled(rows.getAll()));
    }
    database.close();
  }
  return JSON.stringify(found);
}
