import { chromium, type BrowserContext, type Locator, type Page } from 'playwright';
import { PATIENCE_MS } from '../tools/patientWaits.ts';

// Pages wait as patiently as the tests themselves, and show only what is in view.
function prepare(context: BrowserContext): void {
  context.setDefaultTimeout(PATIENCE_MS);
  context.pages().forEach(leaveOutWhatIsSaid);
  context.on('page', leaveOutWhatIsSaid);
}

const launch = chromium.launch.bind(chromium);
chromium.launch = async (options) => (await launch(options)).on('context', prepare);

const launchPersistentContext = chromium.launchPersistentContext.bind(chromium);
chromium.launchPersistentContext = async (folder, options) => {
  const context = await launchPersistentContext(folder, options);
  prepare(context);
  return context;
};

const prepared = new WeakSet<object>();

/** What is read out stands in the page for a moment, too, and would be found as a second text. */
function leaveOutWhatIsSaid(page: Page): void {
  for (const finder of [page, page.locator('html')]) {
    const kind = Object.getPrototypeOf(finder) as Pick<Page | Locator, 'getByText' | 'locator'>;
    if (prepared.has(kind)) continue;
    prepared.add(kind);
    const { getByText } = kind;
    kind.getByText = function find(this: typeof kind, ...wanted) {
      return getByText.apply(this, wanted).and(this.locator(':not(.announced *)'));
    };
  }
}
