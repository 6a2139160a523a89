import type { LocalService } from '@qd/local-service';
import type { Browser, Page } from 'playwright';
import { serveWeb } from '../../tools/serveWeb.ts';
import { openOwnWindow } from '../desktop-app/openWindowApp.ts';

/** Where people see the app. */
export interface Screen {
  /** Opens a window. Where there is only one, the app is killed and started again. */
  open: () => Promise<Page>;
  hasOneWindow: boolean;
  /** Instead of a press in the page, by which the sample user would come in. */
  signIn: (page: Page, email: string) => Promise<unknown>;
  close: () => Promise<void>;
}

type Service = Pick<LocalService, 'url'>;

const COMPUTER = { viewport: { width: 1280, height: 900 } };
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

export async function openInBrowser(
  browser: Browser,
  { url: serviceUrl }: Service,
  { onPhone }: { onPhone: boolean },
): Promise<Screen> {
  const { url, close } = await serveWeb({ serviceUrl, port: 0 });
  const context = await browser.newContext({
    locale: 'en-US',
    // What still moves is pressed, too.
    reducedMotion: 'no-preference',
    ...(onPhone ? PHONE : COMPUTER),
  });
  return {
    hasOneWindow: false,
    async open() {
      const page = await context.newPage();
      await page.goto(url);
      return page;
    },
    signIn: (page, email) => page.goto(`${url}auth/v1/tolvenar/login?email=${email}`),
    async close() {
      await context.close();
      await close();
    },
  };
}

export async function openInOwnWindow(service: Service): Promise<Screen> {
  const { page, signIn, restart, close } = await openOwnWindow(service);
  let isOpen = false;
  return {
    hasOneWindow: true,
    async open() {
      if (isOpen) await restart('killed');
      isOpen = true;
      return page();
    },
    signIn: (_page, email) => signIn(email),
    close,
  };
}
