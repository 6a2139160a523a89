/*
 * Checks with made-up displays how a display's place and size come out in window units. The
 * primary one is fixed at 2880 by 1800 pixels with scale 2, so only the display asked about and
 * the platform vary.
 */
import type { Monitor } from 'node-screenshots';
import { expect, it } from 'vitest';
import { areaOf } from './screen.ts';

const display = (bounds: readonly number[], scale: number): Monitor => {
  const [x, y, width, height] = bounds.map((value) => () => value);
  return { x, y, width, height, scaleFactor: () => scale } as unknown as Monitor;
};

// On win32 the fourth case starts at 2880 / 2 = 1440, where the scaled primary display ends.
it.each([
  { platform: 'linux', own: [0, 0, 960, 540], scale: 2, area: [0, 0, 960, 540] },
  { platform: 'darwin', own: [1440, 0, 1920, 1080], scale: 1, area: [1440, 0, 1920, 1080] },
  { platform: 'win32', own: [0, 0, 2880, 1800], scale: 2, area: [0, 0, 1440, 900] },
  { platform: 'win32', own: [2880, 0, 1920, 1080], scale: 1, area: [1440, 0, 1920, 1080] },
  { platform: 'win32', own: [-1920, 0, 1920, 1080], scale: 1, area: [-1920, 0, 1920, 1080] },
] as const)('finds a display of $platform at $area', ({ platform, own, scale, area }) => {
  const [x, y, width, height] = area;
  const primary = display([0, 0, 2880, 1800], 2);
  expect(areaOf(display(own, scale), primary, platform)).toEqual({ x, y, width, height });
});
