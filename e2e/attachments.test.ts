import { expect, it, onTestFinished } from 'vitest';
import { startChat } from './chats.ts';
import { openWebApp } from './openWebApp.ts';

/** 40 pixels wide. */
const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAACgAAAAeAQAAAAB2pmFwAAAAD0lEQVR42mNYBQIMQ4oEAAeZY50kMpaRAAAAAElFTkSuQmCC',
  'base64',
);

it('uploads a picture and a file, sends them, and shows them again after a reload', async () => {
  const app = await openWebApp();
  onTestFinished(app.close);
  const page = await app.signIn();
  await startChat(page, 'Hello');

  await page.getByRole('button', { name: 'Add files or images' }).click();
  const picker = page.waitForEvent('filechooser');
  await page.getByRole('menuitem', { name: 'Upload files or images' }).click();
  await (
    await picker
  ).setFiles([
    { name: 'page.png', mimeType: 'image/png', buffer: PNG },
    { name: 'notes.md', mimeType: 'text/markdown', buffer: Buffer.from('# Notes') },
  ]);
  await page.getByRole('textbox').fill('Look at these');
  await page.getByRole('button', { name: 'Send', disabled: false }).click();
  const picture = page.getByRole('button', { name: 'Preview image page.png' });
  await picture.waitFor();
  // Only what the service has stored can be copied.
  await page.locator('.tl-me:has-text("Look at these") .tl-me-tools').waitFor();

  await page.reload();
  await picture.click();
  const whole = page.getByRole('dialog').getByRole('img', { name: 'page.png' });
  await expect.poll(() => whole.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(40);
  const download = page.waitForEvent('popup');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Download file notes.md' }).click();
  await download;
});
