import { chromium, type Page } from 'playwright';
import { expect, it, onTestFinished } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import { openWatchedApp } from './openWatchedApp.ts';

/** The model sources in the settings. */
async function openSources() {
  let aheadMs = 0;
  const app = await openWatchedApp('/settings/account', { now: () => Date.now() + aheadMs });
  await app.page.getByText('Your subscriptions').waitFor();
  return {
    ...app,
    passMinutes: (minutes: number) => {
      aheadMs += minutes * 60_000;
    },
  };
}

/** Begins to add an account, up to the address at which one signs in. */
async function beginSignIn(page: Page, provider: string, name: string): Promise<string> {
  const press = (label: string) => page.getByRole('button', { name: label, exact: true }).click();
  await press('Add a subscription');
  await page.getByRole('radio', { name: new RegExp(`^${provider}`) }).check({ force: true });
  await field(page, 'Name').fill(name);
  await press('Continue');
  await page.getByRole('checkbox', { name: 'I understand and agree' }).check();
  await press('Continue');
  return field(page, 'Authorization URL').inputValue();
}

/** Gives the address at which the browser ends, where nobody answers. */
async function signInForCallback(provider: Page): Promise<string> {
  const callback = provider.waitForRequest('http://localhost:1455/**');
  await provider.getByRole('button', { name: 'Sign in' }).click();
  return (await callback).url();
}

async function signInForCode(provider: Page): Promise<string> {
  await provider.getByRole('button', { name: 'Sign in' }).click();
  return field(provider, 'Authorization code').inputValue();
}

const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true });

it('signs in to subscriptions on their provider’s page, after a refusal and a lapse too', async () => {
  const { page, press, passMinutes } = await openSources();
  const atProvider = async <Result>(act: (provider: Page) => Promise<Result>) => {
    const opened = page.context().waitForEvent('page');
    await page.getByRole('link', { name: 'Open' }).click();
    const provider = await opened;
    const result = await act(provider);
    await provider.close();
    return result;
  };

  await beginSignIn(page, 'ChatGPT', 'Lab');
  await atProvider(async (provider) => {
    await provider.getByRole('button', { name: 'Refuse' }).click();
    await provider.getByText('You’re not signed in').waitFor();
  });
  await page.getByText('The sign-in was refused.').waitFor();
  await press('Retry');
  await field(page, 'Callback URL').fill(await atProvider(signInForCallback));
  await press('Submit');
  await page.getByText('Connected Lab').waitFor();
  await page.getByRole('button', { name: 'Rename Lab' }).waitFor();

  await beginSignIn(page, 'Claude', 'Late');
  passMinutes(10);
  await page.getByText('Sign-in didn’t finish. Try again.').waitFor();
  await press('Retry');
  await field(page, 'Authorization code').fill(await atProvider(signInForCode));
  await page.keyboard.press('Enter');
  await page.getByText('Connected Late').waitFor();

  // Nothing is left of a sign-in that was dropped half-way, so another one begins.
  await beginSignIn(page, 'GitHub Copilot', 'Dropped');
  await page.keyboard.press('Escape');
  await beginSignIn(page, 'GitHub Copilot', 'Phone');
  await page.getByRole('heading', { name: 'Connect Phone' }).waitFor();
  const userCode = await field(page, 'Verification code').inputValue();
  await atProvider(async (provider) => {
    await field(provider, 'The code that the app shows').fill(userCode);
    await provider.getByRole('button', { name: 'Sign in' }).click();
    await provider.getByText('You’re signed in').waitFor();
  });
  await page.getByText('Connected Phone').waitFor();
});

it('leaves no trace of a key or of what was brought back from a provider’s page', async () => {
  const { page, press, findTraces } = await openSources();
  const traces = new Set(['hunter2']);
  const expectHidden = async () => {
    // The last copy of a dialog has faded out.
    await page.waitForFunction(() => !document.querySelector('.dlg-ghost-scrim'));
    const content = await page.content();
    expect([...traces].filter((trace) => content.includes(trace))).toEqual([]);
  };

  await press('Add API key');
  const provider = page.getByRole('combobox', { name: 'Provider' });
  await provider.fill('gpt');
  await provider.press('Enter');
  await field(page, 'API Key').fill('sk-hunter2-cancelled');
  await page.getByText(/\d+ found/).waitFor();
  await expectHidden();
  await press('Cancel');
  await press('Add API key');
  await provider.fill('gpt');
  await provider.press('Enter');
  await field(page, 'API Key').fill('sk-hunter2-bad');
  await page.getByText('The API key isn’t valid.').waitFor();
  await expectHidden();
  await field(page, 'API Key').fill('sk-hunter2-good');
  await page.getByText(/\d+ found/).waitFor();
  await press('Add');
  await page.getByText('API key added').waitFor();
  await expectHidden();

  // The provider's pages are open elsewhere: this browser would remember their addresses.
  const elsewhere = await chromium.launch(chromiumOptions);
  onTestFinished(() => elsewhere.close());
  const other = await elsewhere.newPage();
  await other.goto(await beginSignIn(page, 'ChatGPT', 'Lab'));
  const callback = await signInForCallback(other);
  traces.add(new URL(callback).searchParams.get('code')!);
  await field(page, 'Callback URL').fill(callback.replace('localhost', 'elsewhere'));
  await press('Submit');
  await page.getByText('This isn’t the sign-in callback address.').waitFor();
  await expectHidden();
  await field(page, 'Callback URL').fill(callback);
  await press('Submit');
  await page.getByText('Connected Lab').waitFor();
  await expectHidden();

  await other.goto(await beginSignIn(page, 'Claude', 'Dropped'));
  const code = await signInForCode(other);
  traces.add(code);
  await field(page, 'Authorization code').fill(`${code}-wrong`);
  await press('Submit');
  await page.getByText('That isn’t the code from the page.').waitFor();
  await field(page, 'Authorization code').fill(code);
  await press('Cancel');
  await expectHidden();

  expect(traces.size).toBe(3);
  const hasTrace = (text: string) => [...traces].some((trace) => text.includes(trace));
  expect(await findTraces(hasTrace)).toEqual([]);
});
