/*
 * Takes a drag through the resizer's steps: the width is limited first, and the zone and final
 * width follow from that.
 */
import { expect, it } from 'vitest';
import { commitWidth, dragWidth, dragZone } from './drawerWidths.ts';

// Of 1000, the drawer keeps at most 620, as 380 go to the page. At 850 only 150 remain, under 210,
// hence the snap.
it.each([
  { to: 500, zone: 'normal', width: 500, maximize: false, why: 'both have room' },
  { to: 100, zone: 'normal', width: 320, maximize: false, why: 'the drawer keeps its least width' },
  { to: 700, zone: 'rubber', width: 620, maximize: false, why: 'the page springs back' },
  { to: 850, zone: 'snap', width: 620, maximize: true, why: 'next to nothing is left of the page' },
])('a drag to $to of 1000 ends at $width: $why', ({ to, zone, width, maximize }) => {
  const dragged = dragWidth(to, 1000);
  expect(dragZone(dragged, 1000)).toBe(zone);
  expect(commitWidth(dragged, 1000)).toEqual({ width, maximize });
});
