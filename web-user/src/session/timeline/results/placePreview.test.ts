import { expect, it } from 'vitest';
import { placePreview } from './placePreview.ts';

const window = { width: 800, height: 600 };
const size = { width: 300, height: 200 };

it.each([
  { anchor: { left: 40, top: 362, bottom: 382 }, place: { side: 'bottom', left: 40, top: 388 } },
  { anchor: { left: 700, top: 363, bottom: 383 }, place: { side: 'top', left: 488, bottom: 243 } },
  { anchor: { left: 2, top: 0, bottom: 20 }, place: { side: 'bottom', left: 12, top: 26 } },
])('goes to $place beside $anchor', ({ anchor, place }) => {
  expect(placePreview(anchor, size, window)).toEqual(place);
});
