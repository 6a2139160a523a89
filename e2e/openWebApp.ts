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

/**
 * Leads to a path such as `/projects`, signed in as the sample user. The button of the start page leads there,
 * too, but that page would have to load first.
 */
export const signInAddress = (url: string, path = '/') =>
  `${url}auth/v1/tolvenar/login?return_to=${encodeURIComponent(`/#${path}`)}`;

export interface WebAppOptions extends LocalServiceOptions {
  /** For the browser, such as `--process-per-site`, which is cheaper for many windows. */
  args?: string[];
}

export async function openWebApp({ args, ...options }: WebAppOptions = {}): Promise<WebApp> {
  const firstSitePort = ownSitePort();
  const service = await startLocalService({ log: () => {}, firstSitePort, ...options });
  const server = await serveWeb({ serviceUrl: service.url, port: 0 });
  const browser = await chromium.launch({ ...chromiumOptions, args });
  return {
    url: server.url,
    service,
    browser,
    async signIn(path = '/', pageOptions) {
      const page = await browser.newPage(pageOptions);
      await page.goto(signInAddress(server.url, path));
      return page;
    },
    async close() {
      await browser.close();
      await Promise.all([server.close(), service.close()]);
    },
  };
}
