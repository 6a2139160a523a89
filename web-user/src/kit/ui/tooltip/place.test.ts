import { expect, it } from 'vitest';
import { placeTip } from './place.ts';

const viewport = { width: 800, height: 600 };
const tip = { width: 100, height: 20 };
const box = (left: number, top: number) => ({ left, top, right: left + 40, bottom: top + 30 });

it.each([
  { wished: 'd', at: box(300, 100), place: { side: 'd', left: 270, top: 138 }, why: 'below' },
  { wished: 'd', at: box(300, 560), place: { side: 'u', left: 270, top: 532 }, why: 'no room' },
  { wished: 'u', at: box(300, 20), place: { side: 'd', left: 270, top: 58 }, why: 'no room' },
  { wished: 'r', at: box(300, 100), place: { side: 'r', left: 350, top: 105 }, why: 'beside' },
  { wished: 'r', at: box(740, 100), place: { side: 'l', left: 630, top: 105 }, why: 'no room' },
  { wished: 'd', at: box(0, 100), place: { side: 'd', left: 8, top: 138 }, why: 'at the edge' },
] as const)('a tip wished at $wished goes to $place.side ($why)', ({ wished, at, place }) => {
  expect(placeTip(at, tip, viewport, wished)).toEqual(place);
});
