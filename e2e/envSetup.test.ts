import { expect, it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

it('sets up a project’s environment and publishes it, and loses nothing typed when a call fails', async () => {
  const app = await openWebApp({ withSamples: true });
  onTestFinished(app.close);
  const page = await app.signIn('/projects/p_newsletter/settings');
  const button = (name: string) => page.getByRole('button', { name, exact: true });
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
  app.service.switches.fail({ target: 'project.RunSetup', cut: 'before', times: 10 });
  await button('Finish review').click();
  await page.getByRole('alert').waitFor();
  app.service.switches.reset();
  expect(await sender.inputValue()).toBe('The tea post');
  await button('Previous').click();
  expect(await secret.inputValue()).toBe('key-123');
  expect(await page.content()).not.toContain('key-123');
  await button('Next').last().click();
  await page.getByText('Setup needs 2 secrets').waitFor();
  await button('Collapse').last().click();
  await button('Edit environment').click();
  expect(await sender.inputValue()).toBe('The tea post');

  await button('Finish review').click();
  await page.getByText('Setup instructions: confirmed and edited').waitFor();
  await button('Publish to cloud server').click();
  await page.getByText('Newsletter is published').waitFor();
  const stored = [
    await page.context().storageState({ indexedDB: true }),
    await page.evaluate(() => JSON.stringify(sessionStorage)),
    app.service.state.snapshot(),
  ];
  expect(JSON.stringify(stored)).not.toMatch(/key-123|leave-456/);
  await button('Start a task').click();
  await page.waitForURL(/#\/new\/p_newsletter/);
});
