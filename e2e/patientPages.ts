import { chromium, type BrowserContext, type Locator, type Page } from 'playwright';
import { QUICK_START } from '../tools/chromium.ts';
import { PATIENCE_MS } from '../tools/patientWaits.ts';

// Pages wait as patiently as the tests themselves, show only what is in view, and move nothing for nobody.
function prepare(context: BrowserContext): void {
  context.setDefaultTimeout(PATIENCE_MS);
  void context.addInitScript(holdEndlessMotion);
  context.pages().forEach(leaveOutWhatIsSaid);
  context.on('page', leaveOutWhatIsSaid);
}

const launch = chromium.launch.bind(chromium);
chromium.launch = async ({ args = [], ...options } = {}) => {
  const browser = await launch({ ...options, args: [QUICK_START, ...args] });
  const newContext = browser.newContext.bind(browser);
  // Each step of a movement is drawn, and costs the processor what the tests need.
  browser.newContext = (wanted) => newContext({ reducedMotion: 'reduce', ...wanted });
  return browser.on('context', prepare);
};

const launchPersistentContext = chromium.launchPersistentContext.bind(chromium);
chromium.launchPersistentContext = async (folder, options) => {
  const context = await launchPersistentContext(folder, options);
  prepare(context);
  return context;
};

/**
 * For a page: nobody sees its wheels turn, and without a graphics card each of their frames costs the
 * processor what the tests need.
 */
export function holdEndlessMotion(): void {
  const hold = ({ target }: Event): void => {
    for (const animation of (target as Element).getAnimations({ subtree: true })) {
      if (animation.effect?.getComputedTiming().iterations === Infinity) animation.pause();
    }
  };
  window.addEventListener('animationstart', hold, true);
}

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
