import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'playwright';
import { openWebApp } from '../e2e/openWebApp.ts';
import { build } from '../tools/build.ts';
import { atShare, byName, type Figure, figures } from './figure.ts';
import { CLOUD_DESKTOP_LIMITS } from './limits.ts';

/** The live desktop of the cloud server, which needs an X server: how soon it shows and answers. */

const ROUNDS = 5;
const LETTERS = 60;

/** On the screen: another colour for each letter. */
const SITE = `<!doctype html><title>Lamp</title><body>Lamp
<script>
  onkeydown = ({ key }) => (document.body.style.background = key === 'g' ? '#0f0' : '#00f');
</script>`;

export default async function measureCloudDesktop(): Promise<Figure[]> {
  await build(['web']);
  const rounds = [];
  while (rounds.length < ROUNDS) rounds.push(await measureRound());
  return figures('cloud server', CLOUD_DESKTOP_LIMITS, byName(rounds));
}

async function measureRound() {
  const app = await openWebApp({ withSamples: true, pace: 0 });
  const { localDir } = app.service.state.projects.get('p_status_page')!;
  await writeFile(path.join(localDir, 'index.html'), SITE);
  try {
    const page = await app.signIn('/', { locale: 'en', viewport: { width: 1500, height: 900 } });
    await page.evaluate(() => window.location.assign('#/sessions/s_orders'));
    const cold = await openDesktop(page);
    // The browser on the screen starts with it, and has to be done.
    await page.waitForTimeout(2_000);
    await page.getByRole('button', { name: 'Close Cloud server' }).click();
    const open = await openDesktop(page);
    return { cold, open, letter: await typeLetters(page) };
  } finally {
    await app.close();
  }
}

/** From the click on the button of a chat until the desktop's page says that it is connected. */
function openDesktop(page: Page): Promise<number> {
  const button = page.getByRole('button', { name: 'Cloud server', exact: true });
  return button.evaluate(
    (element) =>
      new Promise<number>((resolve) => {
        const startedMs = performance.now();
        addEventListener('message', function hear({ data }) {
          if (data?.value !== 'connected') return;
          removeEventListener('message', hear);
          resolve(performance.now() - startedMs);
        });
        (element as HTMLElement).click();
      }),
  );
}

async function typeLetters(page: Page): Promise<number> {
  await page.getByRole('button', { name: 'Take control', exact: true }).click();
  await page.getByText('You have control').waitFor();
  await page.waitForTimeout(1_000);
  const frame = page.getByTitle('Cloud server desktop', { exact: true });
  await frame.click();
  const canvas = frame.contentFrame().locator('canvas').first();
  const times = await canvas.evaluate(typeInCanvas, LETTERS);
  return atShare(times, 0.95);
}

/** Runs beside the picture: presses keys, and waits for each one's colour. */
async function typeInCanvas(element: Element, count: number): Promise<number[]> {
  const picture = (element as HTMLCanvasElement).getContext('2d')!;
  const colorNow = () => picture.getImageData(600, 600, 1, 1).data.join(' ');
  const times = [];
  for (let index = 0; index <= count; index += 1) {
    const before = colorNow();
    const key = index % 2 ? 'b' : 'g';
    const code = `Key${key.toUpperCase()}`;
    const startedMs = performance.now();
    element.dispatchEvent(new KeyboardEvent('keydown', { key, code, bubbles: true }));
    while (colorNow() === before) await new Promise((resolve) => setTimeout(resolve, 1));
    times.push(performance.now() - startedMs);
    element.dispatchEvent(new KeyboardEvent('keyup', { key, code, bubbles: true }));
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  // The first letter meets a page that has never drawn.
  return times.slice(1);
}
