import { SAMPLE_USER } from '@qd/local-service/people.ts';
import type { Browser } from 'playwright';
import { expect, vi } from 'vitest';
import type { RemoteApp } from '../remote-app/start.ts';
import type { AppContext } from './main.ts';

const GATE = `document.body.innerText.includes('Continue with Tolvenar')`;

export async function expectGate(app: RemoteApp<AppContext>, isThere: boolean): Promise<void> {
  await vi.waitFor(async () => expect(await app.evaluate(GATE)).toBe(isThere));
}

/** Presses the app's sign-in button. Gives the address that the system browser is to open. */
async function beginSignIn(app: RemoteApp<AppContext>): Promise<string> {
  await expectGate(app, true);
  // The gate ignores clicks that come too soon after it has appeared.
  return vi.waitUntil(async () => {
    await app.evaluate(`document.querySelector('button').click()`);
    const [opened] = await app.run((context) => context.opened.splice(0));
    return opened;
  });
}

/** Agrees in the system browser to what the app's sign-in button leads to, as the sample user. */
export async function signIn(
  app: RemoteApp<AppContext>,
  systemBrowser: Browser,
  email?: string,
): Promise<void> {
  const address = await beginSignIn(app);
  const page = await systemBrowser.newPage();
  await page.goto(address);
  if (email) await page.locator('[name=email]').fill(email);
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByText('You’re signed in').waitFor();
  await expectGate(app, false);
}

/** For tests of something else: asks for what a press in the system browser does. */
export async function signInQuickly(
  app: RemoteApp<AppContext>,
  email = SAMPLE_USER.email,
): Promise<void> {
  const address = new URL(await beginSignIn(app));
  address.searchParams.set('decision', 'continue');
  address.searchParams.set('email', email);
  await fetch(address);
  await expectGate(app, false);
}
