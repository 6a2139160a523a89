import { chromium } from 'playwright';
import { expect, inject, it } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';

it('sets up a project’s environment and publishes it, and loses nothing typed when a call fails', async () => {
  const browser = await chromium.launch(chromiumOptions);
  const page = await browser.newPage();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.goto(`${inject('url')}#/projects/p_newsletter/settings`);
  await button('Continue with Tolvenar').click();
  await page.getByRole('link', { name: 'Edit environment' }).click();

  await button('Edit Setup script').click();
  const script = page.getByRole('textbox', { name: 'Setup script' });
  await script.fill(`${await script.inputValue()}node --version\n`);
  await button('Next').last().click();
  const secret = page.getByLabel('Value of MAIL_API_KEY');
  await secret.fill('key-123');
  await page.getByLabel('Value of UNSUBSCRIBE_SECRET').fill('leave-456');
  await button('Next').last().click();
  const sender = page.getByLabel('Value of SENDER_NAME');
  expect(await sender.inputValue()).toBe('Leaf & Kettle');
  await sender.fill('The tea post');

  // The connection breaks just when the setup is to start.
  await page.request.post(new URL('/dev/v1/switches/fail', inject('url')).href, {
    data: { target: 'project.RunSetup', cut: 'before', times: 10 },
  });
  await button('Finish review').click();
  await page.getByRole('alert').waitFor();
  await page.request.post(new URL('/dev/v1/switches/reset', inject('url')).href);
  expect(await sender.inputValue()).toBe('The tea post');
  await button('Previous').click();
  expect(await secret.inputValue()).toBe('key-123');
  expect(await page.content()).not.toContain('key-123');
  await button('Next').last().click();

  await button('Finish review').click();
  await page.getByText('Setup instructions: confirmed and edited').waitFor();
  await button('Publish to cloud server').click();
  await page.getByText('Newsletter is published').waitFor();
  await button('Start a task').click();
  await page.waitForURL(/#\/new\/p_newsletter/);
  await browser.close();
});
