import { startLocalService, type LocalService, type LocalServiceOptions } from '@qd/local-service';
import { ownSitePort } from '@qd/local-service/testing/ownSitePort.ts';
import { chromium, type Browser, type BrowserContextOptions, type Page } from 'playwright';
import { chromiumOptions } from '../tools/chromium.ts';
import { serveWeb } from '../tools/serveWeb.ts';

/** The interface over a service of its own, in a browser or in the app's window: see `openWindowApp`. */
export interface TestApp {
  url: string;
  service: LocalService;
  /** Shows a path such as `/projects` to the sample user, who is signed in by then. */
  signIn: (path?: string) => Promise<Page>;
  close: () => Promise<void>;
}

/** The one in a browser, where each `signIn` opens a window. */
export interface WebApp extends TestApp {
  browser: Browser;
  signIn: (path?: string, options?: BrowserContextOptions) => Promise<Page>;
}

export async function openWebApp(options: LocalServiceOptions = {}): Promise<WebApp> {
  const firstSitePort = ownSitePort();
  const service = await startLocalService({ log: () => {}, firstSitePort, ...options });
  const server = await serveWeb({ serviceUrl: service.url, port: 0 });
  const browser = await chromium.launch(chromiumOptions);
  return {
    url: server.url,
    service,
    browser,
    async signIn(path = '/', pageOptions) {
      const page = await browser.newPage(pageOptions);
      await page.goto(`${server.url}#${path}`);
      await page.getByRole('button', { name: 'Continue with Tolvenar' }).click();
      return page;
    },
    async close() {
      await browser.close();
      await Promise.all([server.close(), service.close()]);
    },
  };
}
