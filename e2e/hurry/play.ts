import type { Browser } from 'playwright';
import { expectAllInPlace } from './expectAllInPlace.ts';
import { sleep } from './hand.ts';
import { openDesk } from './openDesk.ts';
import { openInBrowser, openInOwnWindow } from './screens.ts';
import { isKnown, STEPS, type Step } from './steps.ts';
import { begin } from './user.ts';

/** How long a hand takes to another window, which has by then what was written in the last one. */
const CHANGE_MS = 700;

/** Plays the steps with a new user, who then looks after everything. Returns what is wrong, after all that was done. */
export async function play(
  browser: Browser,
  seed: number,
  steps: readonly Step[],
): Promise<Error | undefined> {
  // The app's own window takes up to twice as long, so the default seeds have none.
  const desk = await openDesk((service) =>
    seed % 5 === 0
      ? openInOwnWindow(service)
      : openInBrowser(browser, service, { onPhone: seed % 3 === 0 }),
  );
  const trail: string[] = [`Seed ${seed}:`];
  let count = 0;
  const newText = () => `${desk.person()} ${(count += 1)}.`;
  try {
    const told = await begin(desk, newText());
    if (seed % 2 === 0 && !desk.hasOneWindow) desk.windows.push(await desk.openWindow());
    let last = 0;
    for (const { does, window: index, n, pause } of steps) {
      const place = index % desk.windows.length;
      if (isKnown(does, place)) continue;
      await sleep(place === last ? pause : Math.max(pause, CHANGE_MS));
      last = place;
      const note = (what: string) => void trail.push(`${place + 1}: ${what}`);
      const window = desk.windows[place]!;
      await STEPS[does].play({ desk, window, told, n, newText, note });
    }
    await expectAllInPlace(desk, told);
    console.log(trail.join('\n'));
    return undefined;
  } catch (cause) {
    const { message } = cause as Error;
    const fault = new Error(`${trail.join('\n')}\n${message}`, { cause });
    // Tells one kind of fault from another.
    fault.name = message.split(':', 1)[0]!;
    return fault;
  } finally {
    await desk.close();
  }
}
