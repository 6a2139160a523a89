import { describe, expect, it } from 'vitest';
import { choosePopoverSide, placePopover, placeSelectList, placeSubmenu } from './placement.ts';

const anchorAt = (top: number, bottom: number, left = 100, right = 200) => ({
  left,
  right,
  top,
  bottom,
});
const viewport = { width: 1000, height: 800 };

describe('choosePopoverSide', () => {
  it.each([
    { why: 'the preferred side has room', top: 400, height: 300, side: 'up' },
    { why: 'only the other side has room', top: 200, height: 300, side: 'down' },
    { why: 'neither has room, below is larger', top: 300, height: 790, side: 'down', limit: 464 },
    { why: 'both are equal, so it opens above', top: 390, height: 790, side: 'up', limit: 374 },
  ])('opens $side when $why', ({ top, height, side, limit }) => {
    const choice = choosePopoverSide({
      viewportHeight: 800,
      anchor: anchorAt(top, top + 20),
      height,
    });
    expect(choice).toMatchObject({ side, maxHeight: limit });
  });

  it('keeps a box usable in a window without room', () => {
    const options = { anchor: anchorAt(40, 60), height: 500 };
    expect(choosePopoverSide({ ...options, viewportHeight: 150 }).maxHeight).toBe(120);
    expect(choosePopoverSide({ ...options, viewportHeight: 100 }).maxHeight).toBe(84);
  });
});

describe('placePopover', () => {
  it.each([
    {
      why: 'limits a tall menu to the room below',
      anchor: anchorAt(100, 500),
      size: { width: 200, height: 500 },
      place: { left: 100, top: 506, maxHeight: 286, side: 'down' },
    },
    {
      why: 'lines up the right edges',
      anchor: anchorAt(0, 20, 500, 600),
      align: 'end' as const,
      place: { left: 400, top: 26, maxHeight: undefined, side: 'down' },
    },
    {
      why: 'stays inside the window',
      anchor: anchorAt(0, 20),
      align: 'end' as const,
      place: { left: 8, top: 26, maxHeight: undefined, side: 'down' },
    },
    {
      why: 'stands above with its whole height',
      anchor: anchorAt(700, 720, 900, 950),
      size: { width: 200, height: 300 },
      side: 'up' as const,
      place: { left: 792, top: 394, maxHeight: undefined, side: 'up' },
    },
  ])('$why', ({ anchor, size = { width: 200, height: 50 }, side, align, place }) => {
    expect(placePopover({ anchor, size, viewport, prefer: side, align })).toEqual(place);
  });
});

describe('placeSelectList', () => {
  it.each([
    {
      why: 'opens above when there is more room',
      trigger: anchorAt(500, 700),
      height: 400,
      place: { left: 100, top: 194, width: 200, maxHeight: 300, below: false },
    },
    {
      why: 'is as wide as a wide trigger',
      trigger: anchorAt(10, 40, 20, 400),
      place: { left: 20, top: 46, width: 380, maxHeight: 300, below: true },
    },
    {
      why: 'fits into a narrow window',
      trigger: anchorAt(10, 40, 20, 400),
      window: { width: 180, height: 160 },
      place: { left: 8, top: 46, width: 164, maxHeight: 106, below: true },
    },
  ])('$why', ({ trigger, height = 90, window = viewport, place }) => {
    expect(placeSelectList(trigger, height, window)).toEqual(place);
  });
});

describe('placeSubmenu', () => {
  it.each([
    { why: 'beside its entry', left: 100, top: 300, place: { left: 202, top: 296 } },
    { why: 'to the left at the right edge', left: 800, top: 300, place: { left: 598, top: 296 } },
    { why: 'higher at the lower edge', left: 100, top: 700, place: { left: 202, top: 492 } },
  ])('stands $why', ({ left, top, place }) => {
    const entry = anchorAt(top, top + 30, left, left + 100);
    expect(placeSubmenu(entry, { width: 200, height: 300 }, viewport)).toEqual(place);
  });
});
