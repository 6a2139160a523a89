import { startLocalService, type LocalService, type LocalServiceOptions } from '@qd/local-service';
import { ownSitePort } from '@qd/local-service/testing/ownSitePort.ts';
import { chromium, type Browser, type BrowserContextOptions, type Page } from 'playwright';
import { chromiumOptions } from '../tools/chromium.ts';
import { serveWeb } from '../tools/serveWeb.ts';

/** The interface in a browser, over a service of its own. */
export interface WebApp {
  url: string;
  service: LocalService;
  browser: Browser;
  /** Opens a window, at a path such as `/projects`, and signs the sample user in. */
  signIn: (path?: string, options?: BrowserContextOptions) => Promise<Page>;
  close: () => Promise<void>;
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
