import { expect, it, onTestFinished } from 'vitest';
import { startChat } from './chats.ts';
import { openWebApp } from './openWebApp.ts';

it('works in two chats side by side, with what was written in each, also after a reload', async () => {
  const app = await openWebApp();
  onTestFinished(app.close);
  const page = await app.signIn('/', {
    locale: 'en',
    viewport: { width: 1280, height: 800 },
  });
  const active = page.getByRole('group', { name: 'Current pane' });
  const other = page.getByRole('group', { name: /^Pane/ });

  // A chat, then a second one beside it, by keyboard alone.
  await startChat(page, 'First of two');
  await page.getByRole('button', { name: 'Rename chat: First of two' }).waitFor();
  await page.keyboard.press('Control+Shift+Backslash');
  await page.keyboard.press('Control+Shift+BracketRight');
  await active.getByPlaceholder('Do anything').fill('Second of two');
  await page.keyboard.press('Enter');
  await active.getByPlaceholder('Ask for follow-up changes').fill('Not sent yet');
  await other.getByText('Got it').waitFor();

  // The press only brings the other chat into use, and nothing moves under the pointer.
  await expect.poll(() => page.locator('[aria-label="Fork from here"]').count()).toBe(2);
  const places = () =>
    page
      .locator('.session-page :is(.tl-scroll, .dock) :is(button, p, textarea)')
      .evaluateAll((all) => all.map((element) => JSON.stringify(element.getBoundingClientRect())));
  const before = await places();
  await other.getByText('First of two').first().click();
  await active.getByText('First of two').first().waitFor();
  expect(await places()).toEqual(before);
  await active.getByRole('textbox', { name: 'Message' }).fill('And a third thing');
  await page.keyboard.press('Enter');
  await active.getByText('And a third thing').first().waitFor();

  await page.reload();
  await active.getByText('And a third thing').first().waitFor();
  await other.getByText('Second of two').first().click();
  const draft = active.getByRole('textbox', { name: 'Message' });
  await expect.poll(() => draft.inputValue()).toBe('Not sent yet');
  await active.getByText('Second of two').first().waitFor();
});

it('leaves a request as it is when its chat goes out of use, and brings that back by the first press alone', async () => {
  const app = await openWebApp({ pace: 0.1 });
  onTestFinished(app.close);
  const page = await app.signIn('/', { locale: 'en', viewport: { width: 1280, height: 800 } });
  await startChat(page, 'Hello');
  await page.keyboard.press('Control+Shift+Backslash');
  await page.keyboard.press('Control+Shift+BracketRight');
  const active = page.getByRole('group', { name: 'Current pane' });
  await active.getByPlaceholder('Do anything').fill('Go #permission');
  await page.keyboard.press('Enter');
  const allow = page.locator('.ask-ft button', { hasText: /^Allow$/ });
  // Waits until it could be pressed.
  await allow.click({ trial: true });
  const place = (await allow.boundingBox())!;

  await page.getByRole('group', { name: /^Pane/ }).click();
  await active.getByText('Got it: “Hello”.').waitFor();
  expect(await allow.boundingBox()).toEqual(place);
  await page.mouse.click(place.x + 10, place.y + 10);
  await active.getByText('Go #permission').first().waitFor();
  expect(await allow.boundingBox()).toEqual(place);
  // Words that are begun by a press into a field there go into that field, and answer nothing.
  const own = page.getByPlaceholder('Something else…');
  const field = (await own.boundingBox())!;
  await page.getByRole('group', { name: /^Pane/ }).click();
  await page.mouse.click(field.x + 10, field.y + 10);
  await page.waitForTimeout(1000);
  await page.keyboard.type('1');
  expect(await own.inputValue()).toBe('1');
  await own.fill('');

  // It has stood there all the while, so the next press counts at once.
  await page.mouse.click(place.x + 10, place.y + 10);
  await allow.waitFor({ state: 'detached' });
});
