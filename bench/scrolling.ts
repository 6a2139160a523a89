import type { Page } from 'playwright';

const WHEEL_PX = 12_000;
const WHEEL_PX_PER_S = 6000;
const DRAWN_STEP = 'Scroll Delta This Frame';

interface TraceEvent {
  name: string;
  ts: number;
  args: { y: number };
}

/**
 * Turns the wheel for two seconds, and gives how long each step of the list stood on the screen, in
 * milliseconds. The page's own frames tell less: the browser lets them wait so that the steps don't.
 *
 * Since the page was loaded, nothing must have asked Playwright for an element: it then listens to the
 * page's input, and the browser scrolls in another way than it does for a user.
 */
export async function turnWheel(page: Page, x: number, y: number): Promise<number[]> {
  const browser = page.context().browser()!;
  const devtools = await page.context().newCDPSession(page);
  await browser.startTracing(page, { categories: ['cc'] });
  await devtools.send('Input.synthesizeScrollGesture', {
    ...{ x, y, yDistance: WHEEL_PX, speed: WHEEL_PX_PER_S },
    gestureSourceType: 'mouse',
  });
  const trace = await browser.stopTracing();
  await devtools.detach();

  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] };
  const steps = traceEvents
    .filter(({ name, args }) => name === DRAWN_STEP && args.y !== 0)
    .map(({ ts }) => ts / 1000)
    .toSorted((a, b) => a - b);
  if (steps.length < 2) throw new Error('The list did not scroll.');
  return steps.slice(1).map((ms, at) => ms - steps[at]!);
}
