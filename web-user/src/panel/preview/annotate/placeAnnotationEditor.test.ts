/*
 * Checks where the note editor lands for an element of 80 by 20, using the default editor size of
 * 300 by 176 and a gap of 8.
 */
import { expect, it } from 'vitest';
import { placeAnnotationEditor } from './placeAnnotationEditor.ts';

// Below means 100 + 20 + 8 = 128. At y 500 that would be 528, past the lowest top of 600 - 176 - 8
// = 416, so it goes above, to 500 - 176 - 8 = 316.
it.each([
  { why: 'below the element', x: 50, y: 100, box: [560, 600], place: [50, 128] },
  { why: 'inside the right edge', x: 500, y: 100, box: [560, 600], place: [252, 128] },
  { why: 'above, where there is no room below', x: 50, y: 500, box: [560, 600], place: [50, 316] },
  {
    why: 'inside a box that is too low for either',
    x: 50,
    y: 90,
    box: [560, 220],
    place: [50, 36],
  },
  { why: 'at the left of a narrow box', x: 50, y: 10, box: [300, 600], place: [8, 38] },
])('stands $why', ({ x, y, box: [w = 0, h = 0], place: [left, top] }) => {
  expect(placeAnnotationEditor({ x, y, w: 80, h: 20 }, { w, h })).toEqual({ left, top });
});
