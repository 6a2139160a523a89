import type { LocalService } from '@qd/local-service';
import { chromium, type Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import { serveWeb } from '../tools/serveWeb.ts';
import { signInAddress } from './openWebApp.ts';

/** The sample user at a browser of another computer. */
export async function openElsewhere(service: LocalService, route: string): Promise<Page> {
  const web = await serveWeb({ serviceUrl: service.url, port: 0 });
  onTestFinished(web.close);
  const browser = await chromium.launch(chromiumOptions);
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ locale: 'en-US' });
  await page.goto(signInAddress(web.url, route));
  return page;
}
