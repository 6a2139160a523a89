import type { Page } from 'playwright';
import { agreeToTasks } from '../e2e/agreeToTasks.ts';
import { openWebApp } from '../e2e/openWebApp.ts';
import { build } from '../tools/build.ts';
import { byName, type Figure, figures } from './figure.ts';
import { PANES_LIMITS } from './limits.ts';

/** Four chats side by side: how one scrolls while an agent writes in another. */

const ROUNDS = 5;
const WHEEL_PX = 12_000;
const WHEEL_PX_PER_S = 6000;
/** The agent thinks first. */
const WRITES_AFTER_MS = 2500;

export default async function measurePanes(): Promise<Figure[]> {
  await build(['web']);
  const app = await openWebApp({ withSamples: true });
  try {
    const page = await app.signIn('/', { locale: 'en', viewport: { width: 1440, height: 900 } });
    await openFour(page);

    const rounds = [];
    while (rounds.length < ROUNDS) rounds.push(await scrollBesideAnswer(page));
    return figures('4 chats', PANES_LIMITS, byName(rounds));
  } finally {
    await app.close();
  }
}

const LONG_CHAT = '茶铺网店日常维护';
const NEXT_PANE = 'Control+Shift+BracketRight';

/** The agent will write in the first one, which is in use. */
async function openFour(page: Page): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).fill('Hello');
  await page.keyboard.press('Enter');
  await agreeToTasks(page);
  await page.getByRole('button', { name: 'Split view' }).click();
  await page.getByRole('menuitemradio', { name: '4 panes' }).click();
  const chats = page.getByRole('navigation', { name: 'Sessions' });
  for (const title of [LONG_CHAT, '加快商品搜索', '检查下单接口']) {
    await page.keyboard.press(NEXT_PANE);
    await chats.getByRole('button', { name: title, exact: true }).click();
    await page.getByRole('button', { name: `Rename chat: ${title}` }).waitFor();
  }
  await page.keyboard.press(NEXT_PANE);
  await page.getByRole('button', { name: 'Rename chat: Hello' }).waitFor();
}

async function scrollBesideAnswer(page: Page): Promise<{ frame: number; late: number }> {
  await page.getByRole('textbox', { name: 'Message' }).fill('#markdown');
  await page.keyboard.press('Enter');
  await page.waitForTimeout(WRITES_AFTER_MS);

  const pane = page
    .getByRole('group', { name: 'Pane', exact: true })
    .filter({ hasText: LONG_CHAT });
  const box = await pane.boundingBox();
  if (!box) throw new Error('The long chat is not in view.');
  const devtools = await page.context().newCDPSession(page);
  const frames = page.evaluate(watchFrames, (1000 * WHEEL_PX) / WHEEL_PX_PER_S);
  await devtools.send('Input.synthesizeScrollGesture', {
    x: box.x + box.width / 2,
    y: box.y + box.height / 2,
    yDistance: WHEEL_PX,
    speed: WHEEL_PX_PER_S,
    gestureSourceType: 'mouse',
  });
  const times = await frames;
  await page.getByRole('button', { name: 'Stop this turn' }).waitFor({ state: 'detached' });
  return { frame: Math.max(...times), late: times.filter((ms) => ms > 20).length };
}

/** Runs in the page: how long each frame takes, in milliseconds. */
async function watchFrames(forMs: number): Promise<number[]> {
  const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  const times: number[] = [];
  const start = await nextFrame();
  let last = start;
  while (last - start < forMs) {
    const now = await nextFrame();
    times.push(now - last);
    last = now;
  }
  return times;
}
